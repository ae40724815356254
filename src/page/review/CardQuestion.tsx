import Trash from 'lucide-solid/icons/trash';
import { createEffect, createMemo, createSignal, For, on, Show } from 'solid-js';
import { QUESTION_TYPES } from '../../shared/questionTypes.ts';
import type { Grade, ReviewCard } from '../../shared/records/flashcard.ts';
import { shuffledOptions } from '../classroom/shuffledOptions.ts';
import { Chip } from '../ui/Chip.tsx';
import { ConfirmQuestion } from '../ui/ConfirmInline.tsx';
import {
  cardSourceLabel,
  formatNextReview,
  GRADE_LABELS,
  IMPORTANCE_LABELS,
  isOutOfReview,
} from '../ui/cardLabels.ts';
import { firstClick } from '../ui/firstClick.ts';
import { type CardRound, isCheckable } from './cardRound.ts';
import { RoundSteps } from './RoundSteps.tsx';

const GRADES: readonly (readonly [Grade, meaning: string])[] = [
  [1, '完全没印象'],
  [2, '想起来了但很费劲'],
  [3, '轻松回忆起来'],
  [4, '瞬间回忆，非常熟练'],
];
const gradeName = (grade: Grade) => GRADE_LABELS[grade - 1]!;

interface CardProps {
  round: CardRound;
  card: ReviewCard;
}

/** One card: its question, then what the learner says about his memory, then the way on. */
export function CardQuestion(props: CardProps) {
  const { round } = props;
  let article!: HTMLElement;
  const cardId = createMemo(() => props.card.id);
  const answer = createMemo(round.answer);
  // What is new comes into sight: the next card, or what a long question has pushed below the end of the panel. It takes
  // the focus of the button that was pressed for it, which is gone or has done its work.
  createEffect(
    on([cardId, answer, round.pendingGrade], ([id], before) => {
      const fresh = id === before?.[0] ? article.lastElementChild! : article;
      fresh.scrollIntoView({ block: 'nearest', behavior: 'smooth' });
      const isPressed = before && document.activeElement?.matches('body, :disabled');
      if (isPressed) fresh.querySelector<HTMLElement>('[tabindex]')?.focus({ preventScroll: true });
    }),
  );
  return (
    <>
      <article ref={article} class="review-card">
        <p class="review-card-head">
          <span class="badge">{QUESTION_TYPES[props.card.question_type].name}</span>
          <Source {...props} />
        </p>
        <p class="review-front" tabIndex={-1}>
          {props.card.front}
        </p>
        <Show when={isCheckable(props.card)} fallback={<Reveal {...props} />}>
          <Options {...props} />
        </Show>
        <Show when={round.answer()}>
          <Feedback {...props} />
        </Show>
      </article>
      <CardTools {...props} />
    </>
  );
}

function Source(props: CardProps) {
  const label = () => `来自 · ${cardSourceLabel(props.card)}`;
  return (
    <Chip
      title={
        props.card.node_id
          ? '在这张思维导图上打开这个知识点'
          : '这张卡没有关联的知识点，画布上没有可打开的地方'
      }
      onClick={props.card.node_id ? () => void props.round.peek(props.card) : undefined}
    >
      {label()}
    </Chip>
  );
}

function Reveal(props: CardProps) {
  return (
    <Show when={!props.round.answer()}>
      <div class="round-actions">
        <button type="button" class="btn btn-primary" onClick={firstClick(() => props.round.choose(''))}>
          想好了，看答案
        </button>
      </div>
    </Show>
  );
}

function Options(props: CardProps) {
  const { round } = props;
  const options = createMemo(() => {
    const { id, question_type, options } = props.card;
    return QUESTION_TYPES[question_type].choices ?? shuffledOptions(id, options);
  });
  const markOf = (option: string) => {
    const answer = round.answer();
    if (!answer) return '';
    if (option === props.card.correct_answer) return 'right';
    return option === answer.selected ? 'wrong' : 'dimmed';
  };
  return (
    <div class="review-options">
      <For each={options()}>
        {(option) => (
          <button
            type="button"
            class={markOf(option)}
            disabled={round.busy() || round.answer() !== undefined}
            onClick={firstClick(() => round.choose(option))}
          >
            {option}
          </button>
        )}
      </For>
    </div>
  );
}

function Feedback(props: CardProps) {
  const { round } = props;
  const answer = () => round.answer()!;
  const isLast = () => round.index() === round.cards().length - 1;
  const title = () => {
    if (!answer().correct) return `回答错误，正确答案：${props.card.correct_answer} — 已按「忘记」评分`;
    const verdict = isCheckable(props.card) ? '回答正确' : '答案在下面';
    return answer().rating ? verdict : `${verdict} — 这张卡你觉得记得怎么样？`;
  };
  return (
    <div class="review-feedback">
      <h3 class={answer().correct ? 'ok-line' : 'error-line'} tabIndex={-1}>
        {title()}
      </h3>
      <p>{props.card.back}</p>
      <Show when={answer().rating} fallback={<GradeButtons round={round} />}>
        {(rating) => (
          <small>
            已评分 · {gradeName(rating())} ·{' '}
            {isOutOfReview(props.card) ? '已退出复习' : formatNextReview(answer().nextReview)}
          </small>
        )}
      </Show>
      <Show when={!answer().correct}>
        <button type="button" class="btn btn-primary" disabled={round.busy()} onClick={() => round.advance()}>
          {isLast() ? '完成本轮' : '下一张'}
        </button>
      </Show>
    </div>
  );
}

function GradeButtons(props: { round: CardRound }) {
  const { round } = props;
  return (
    <>
      <div class="review-grades">
        <For each={GRADES}>
          {([grade, meaning]) => (
            <button
              type="button"
              class={`grade-${grade}`}
              classList={{ pending: round.pendingGrade() === grade }}
              disabled={round.busy()}
              onClick={() => round.grade(grade)}
            >
              <strong>{gradeName(grade)}</strong>
              <small>{meaning}</small>
            </button>
          )}
        </For>
      </div>
      <Show when={round.isPeeked()}>
        <Show
          when={round.pendingGrade()}
          fallback={<small>你在这张图上看过这个知识点的讲解，选「良好」或「简单」会再问你一次</small>}
        >
          {(grade) => (
            <div class="well">
              <p>刚才在这张图上看过这个知识点的讲解，确定算「{gradeName(grade())}」吗？</p>
              <div class="round-actions">
                <button
                  type="button"
                  class="btn btn-primary"
                  disabled={round.busy()}
                  onClick={() => round.grade(grade(), true)}
                >
                  确定要这样评
                </button>
                <button type="button" class="btn" disabled={round.busy()} onClick={round.cancelGrade}>
                  取消
                </button>
              </div>
            </div>
          )}
        </Show>
      </Show>
    </>
  );
}

/** What can be done with the card itself, and the way to its neighbours. */
function CardTools(props: CardProps) {
  const { round } = props;
  const [deleting, setDeleting] = createSignal(false);
  const cardId = createMemo(() => props.card.id);
  createEffect(on(cardId, () => setDeleting(false)));

  const changeImportance = async (select: HTMLSelectElement) => {
    await round.setImportance(props.card, Number(select.value));
    // After a failure the same degree can be chosen once more.
    select.value = String(props.card.importance);
  };

  return (
    <footer class="review-tools">
      <div class="review-card-tools">
        <label>
          重要程度
          <select
            class="form-input"
            title="选「不重要」这张卡退出复习队列，出卡与考卷也不再端出这份内容；卡不删，随时可改回其他档"
            disabled={round.busy()}
            value={props.card.importance}
            onChange={(event) => changeImportance(event.currentTarget)}
          >
            <For each={IMPORTANCE_LABELS}>{(label, level) => <option value={level()}>{label}</option>}</For>
          </select>
        </label>
        <button
          type="button"
          class="icon-btn"
          classList={{ active: deleting() }}
          title="删除当前卡片（连同该卡的答疑记录）"
          aria-label="删除当前卡片"
          disabled={round.busy()}
          onClick={() => setDeleting(true)}
        >
          <Trash size={16} />
        </button>
      </div>
      <Show
        when={deleting()}
        fallback={
          <RoundSteps
            round={round}
            isLast={round.index() === round.cards().length - 1}
            unit="张"
            kept="保留作答与评分状态"
            onNext={round.advance}
          />
        }
      >
        <ConfirmQuestion
          question="删除后不可恢复（含该卡答疑记录）"
          confirm="确认删除"
          working="删除中…"
          onConfirm={() => round.remove(props.card)}
          onClose={() => setDeleting(false)}
        />
      </Show>
    </footer>
  );
}
