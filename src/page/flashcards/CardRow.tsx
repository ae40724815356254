import ChevronDown from 'lucide-solid/icons/chevron-down';
import { For, Show } from 'solid-js';
import { QUESTION_TYPES } from '../../shared/questionTypes.ts';
import type { ReviewCard } from '../../shared/records/flashcard.ts';
import { CollectButton } from '../ui/CollectButton.tsx';
import {
  cardSourceLabel,
  cardStateLabel,
  formatCardDate,
  formatDueIn,
  IMPORTANCE_LABELS,
  isOutOfReview,
} from '../ui/cardLabels.ts';
import { IconButton } from '../ui/IconButton.tsx';

interface CardRowProps {
  card: ReviewCard;
  selected: boolean;
  expanded: boolean;
  onSelect: () => void;
  onExpand: () => void;
  onCollect: () => void;
  onImportance: (level: number) => void;
}

export function CardRow(props: CardRowProps) {
  const source = () => cardSourceLabel(props.card);
  const due = () => {
    if (!props.card.collected) return '没排进复习';
    return isOutOfReview(props.card) ? '已退出复习' : formatDueIn(props.card.next_review);
  };
  return (
    <article class="card-row" classList={{ selected: props.selected }}>
      <label class="card-row-main" title="点击选择这张闪卡">
        <input type="checkbox" checked={props.selected} onChange={() => props.onSelect()} />
        <span class="card-row-text">
          <span class="card-row-front">{props.card.front}</span>
          <small>
            <span>{QUESTION_TYPES[props.card.question_type].name}</span>
            <span>{cardStateLabel(props.card)}</span>
            <Show when={!props.card.collected}>
              <span class="badge muted">未收藏</span>
            </Show>
            <Show when={props.card.importance !== 1}>
              <span class={`badge importance-${props.card.importance}`}>
                {IMPORTANCE_LABELS[props.card.importance]}
              </span>
            </Show>
            <span>{due()}</span>
            <span class="card-row-source" title={source()}>
              {source()}
            </span>
            <span>创建 {formatCardDate(props.card.created_at)}</span>
          </small>
        </span>
      </label>
      <CollectButton
        class="btn btn-small card-collect"
        collected={Boolean(props.card.collected)}
        onToggle={props.onCollect}
      />
      <IconButton
        class={`card-expand ${props.expanded ? 'open' : ''}`}
        label={props.expanded ? '收起详情' : '展开详情'}
        onClick={props.onExpand}
      >
        <ChevronDown size={16} />
      </IconButton>
      <Show when={props.expanded}>
        <CardDetails {...props} />
      </Show>
    </article>
  );
}

function CardDetails(props: CardRowProps) {
  const history = () => {
    const { repetitions, lapses, next_review } = props.card;
    const reviews = `复习 ${repetitions} 次 · 忘记 ${lapses} 次`;
    return isOutOfReview(props.card) ? reviews : `${reviews} · 下次 ${formatDueIn(next_review)}`;
  };
  return (
    <dl class="card-details well">
      <Show when={props.card.correct_answer}>
        <dt>正确答案</dt>
        <dd>{props.card.correct_answer}</dd>
      </Show>
      <Show when={props.card.options.length > 0}>
        <dt>选项</dt>
        <dd>{props.card.options.join(' ｜ ')}</dd>
      </Show>
      <dt>解析</dt>
      <dd>{props.card.back}</dd>
      <dt>复习记录</dt>
      <dd>{history()}</dd>
      <dt>重要程度</dt>
      <dd class="card-levels">
        <For each={IMPORTANCE_LABELS}>
          {(label, level) => (
            <button
              type="button"
              class="btn btn-small"
              classList={{ on: props.card.importance === level() }}
              aria-pressed={props.card.importance === level()}
              title={
                level() === 0
                  ? '这张卡不必再记：退出复习队列，出卡与考卷也不再端出这份内容'
                  : '这张卡照常参与复习'
              }
              onClick={() => props.onImportance(level())}
            >
              {label}
            </button>
          )}
        </For>
      </dd>
    </dl>
  );
}
