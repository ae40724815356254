/*
 * Renders the outcome of a graded recall: the verdict with its next date, what was recalled,
 * missed or told wrongly, and the thread to follow next time. The pieces hold no state and draw
 * only from their props. `Score` and `Mistakes` also serve the turns of a running talk, so a
 * change to either shows there as well.
 */
import './recall.css';
import { For, Show } from 'solid-js';
import {
  RECALLED_AT,
  type RecallAspect,
  type RecallGrade,
  type RecallMistake,
} from '../../../shared/records/recall.ts';
import { formatNextRecall, GRADE_LABELS } from '../../ui/cardLabels.ts';

/** How a recall went: when it comes back, and what was missed. */
export function RecallGradeLine(props: { grade: RecallGrade }) {
  // Ratings count from 1 and the labels from 0, so rating 1 takes the first label. The score is
  // compared with null, because a score of 0 must still be shown.
  return (
    <section class="recall-grade">
      <p class="recall-verdict">
        <strong class={`grade-${props.grade.rating}`}>{GRADE_LABELS[props.grade.rating - 1]}</strong>
        <Show when={props.grade.score !== null}>
          <Score of={props.grade.score!} />
        </Show>
        <span>{formatNextRecall(props.grade.next_review)}</span>
      </p>
      <Aspect title="这个节点本身" hint="缺口按材料说清该怎么讲" of={props.grade.content} />
      <Aspect title="它下面的子节点" hint="该挂上去而没提到的都在这里" of={props.grade.children} />
      <Show when={props.grade.thread}>
        <h3>下次回想照着这条线走</h3>
        <p>{props.grade.thread}</p>
      </Show>
    </section>
  );
}

/**
 * With three empty lists nothing is drawn, so a heading does not stand there alone.
 */
function Aspect(props: { title: string; hint: string; of: RecallAspect }) {
  return (
    <Show when={props.of.recalled.length + props.of.missed.length + props.of.wrong.length > 0}>
      <div class="recall-aspect">
        <h3 title={props.hint}>{props.title}</h3>
        <Show when={props.of.missed.length > 0}>
          <ul class="recall-missed">
            <For each={props.of.missed}>{(text) => <li>{text}</li>}</For>
          </ul>
        </Show>
        <Mistakes of={props.of.wrong} />
        <Show when={props.of.recalled.length > 0}>
          <details>
            <summary>想起来的 {props.of.recalled.length} 处</summary>
            <ul>
              <For each={props.of.recalled}>{(text) => <li>{text}</li>}</For>
            </ul>
          </details>
        </Show>
      </div>
    </Show>
  );
}

/**
 * The threshold itself counts as reached: a score equal to `RECALLED_AT` gets `over`.
 */
export function Score(props: { of: number }) {
  return <span class={`recall-score ${props.of >= RECALLED_AT ? 'over' : 'under'}`}>{props.of} 分</span>;
}

/**
 * Asks for two fields only, so that graded mistakes and those of a single turn both fit.
 */
export function Mistakes(props: { of: readonly Pick<RecallMistake, 'said' | 'correct'>[] }) {
  return (
    <Show when={props.of.length > 0}>
      <ul class="recall-wrong">
        <For each={props.of}>
          {({ said, correct }) => (
            <li>
              <s>{said}</s> → {correct}
            </li>
          )}
        </For>
      </ul>
    </Show>
  );
}
