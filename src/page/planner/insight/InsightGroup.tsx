import { createSignal, For, Show } from 'solid-js';
import type { NodeInsight } from '../../../shared/records/insight.ts';
import { describeCoverage, describeExamLevel, describeMastery, INSIGHT_ACTION_LABELS } from './labels.ts';

/** So many that all groups of a large map can be seen without a long way down. */
const SHOWN_AT_FIRST = 4;

interface InsightGroupProps {
  title: string;
  note: string;
  points: NodeInsight[];
  /** The point whose action is under way, 0 for the whole map. */
  pending: number | null;
  onAct: (point: NodeInsight) => void;
  onMark: (point: NodeInsight) => void;
}

/** Points that the same step helps next. */
export function InsightGroup(props: InsightGroupProps) {
  const [showsAll, setShowsAll] = createSignal(false);
  const hidden = () => (showsAll() ? 0 : Math.max(props.points.length - SHOWN_AT_FIRST, 0));

  return (
    <Show when={props.points.length > 0}>
      <section class="insight-group">
        <h3>
          {props.title}
          <span class="badge">{props.points.length}</span>
        </h3>
        <p>{props.note}</p>
        <ul>
          <For each={props.points.slice(0, props.points.length - hidden())}>
            {(point) => <Point {...props} point={point} />}
          </For>
        </ul>
        <Show when={hidden() > 0}>
          <button type="button" class="btn btn-ghost btn-small" onClick={() => setShowsAll(true)}>
            看其余 {hidden()} 个
          </button>
        </Show>
      </section>
    </Show>
  );
}

type PointProps = Pick<InsightGroupProps, 'pending' | 'onAct' | 'onMark'> & { point: NodeInsight };

function Point(props: PointProps) {
  return (
    <li>
      <div>
        <strong>{props.point.title}</strong>
        <p>
          <span class="insight-chip" data-level={props.point.mastery}>
            {describeMastery(props.point)}
          </span>
          <span class="insight-chip" data-level={props.point.card_level}>
            {describeCoverage(props.point)}
          </span>
          <Show when={describeExamLevel(props.point)}>
            {(reading) => (
              <span class="insight-chip" data-level={props.point.exam_level}>
                {reading()}
              </span>
            )}
          </Show>
        </p>
      </div>
      <button
        type="button"
        class="btn btn-ghost btn-small"
        title={
          props.point.no_cards
            ? '让这个知识点重新出卡、重新进复习和考试'
            : '这个知识点只当讲解，不进出卡、复习与考试'
        }
        onClick={() => props.onMark(props.point)}
      >
        {props.point.no_cards ? '需要卡片' : '无需卡片'}
      </button>
      <Show when={props.point.next !== 'nothing'}>
        <button
          type="button"
          class="btn btn-small"
          disabled={props.pending !== null}
          onClick={() => props.onAct(props.point)}
        >
          {props.pending === props.point.node_id ? '处理中…' : INSIGHT_ACTION_LABELS[props.point.next]}
        </button>
      </Show>
    </li>
  );
}
