import { Show } from 'solid-js';
import type { InsightSummary } from '../../shared/records/insight.ts';
import type { Mindmap } from '../../shared/records/mindmap.ts';
import { DeleteTool } from '../ui/DeleteTool.tsx';

interface MapCardProps {
  map: Mindmap;
  insight?: InsightSummary;
  onSelect: () => void;
  onInsight: () => void;
  onExam: () => void;
  onDelete: () => Promise<unknown>;
}

/** A map in the list: what it is called, how well it is mastered, and what can be done with it. */
export function MapCard(props: MapCardProps) {
  return (
    <article class="mindmap-card">
      <div class="card-text">
        <button type="button" class="card-title row-name" onClick={() => props.onSelect()}>
          {props.map.title}
        </button>
        <Show when={props.map.description}>
          <p class="card-description">{props.map.description}</p>
        </Show>
      </div>
      <Show when={props.insight}>
        {(insight) => (
          <p class="insight-reads">
            <Count class="ir-strong" name="练稳" of={insight().strong} />
            <Count class="ir-gap" name="待补卡" of={insight().card_gaps} />
            <Count class="ir-sit" name="可考试" of={insight().to_sit} />
          </p>
        )}
      </Show>
      <time class="card-date">{formatListDate(props.map.updated_at)}</time>
      <div class="card-actions">
        <button
          type="button"
          class="btn btn-small insight-btn"
          title="逐个知识点看掌握情况、卡够不够练、要不要开考"
          onClick={props.onInsight}
        >
          掌握情况
        </button>
        <button
          type="button"
          class="btn btn-small exam-btn"
          title="就这张图上练稳的知识点开考"
          onClick={props.onExam}
        >
          考试
        </button>
      </div>
      <DeleteTool
        name={props.map.title}
        question="确定要删除这个思维导图吗？此操作不可撤销。"
        onDelete={props.onDelete}
      />
    </article>
  );
}

/** Its name stands at the head of the column, and on a phone before the number. */
function Count(props: { class: string; name: string; of: number }) {
  return (
    <span class={props.class} classList={{ none: props.of === 0 }} data-name={props.name}>
      <b>{props.of}</b>
    </span>
  );
}

const listDate = new Intl.DateTimeFormat('zh-CN', { year: 'numeric', month: '2-digit', day: '2-digit' });

function formatListDate(iso: string): string {
  return listDate.format(new Date(iso));
}
