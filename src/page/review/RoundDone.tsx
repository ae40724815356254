import { type JSX, Show } from 'solid-js';
import { formatDueAt } from '../ui/cardLabels.ts';

interface RoundDoneProps {
  title: string;
  /** What the learner has passed over, with its measure word; empty when he has answered all. */
  left: string;
  /** How it went. */
  children: JSX.Element;
  /** When each of those that soon come back does so, in Unix seconds. */
  returns: readonly number[];
  /** How many come back today, with their measure word, where more do than the forgotten. */
  returning?: string;
  lookBack: string;
  onLookBack: () => void;
  /** Something was answered that can be looked at again. */
  hasAnswers: boolean;
  again: string;
  onAgain: () => void;
}

/** The end of a round: the way back into it, and the next one. */
export function RoundDone(props: RoundDoneProps) {
  return (
    <div class="empty-state">
      <Show when={!props.left} fallback={<h3>这一轮翻完了，还有 {props.left}</h3>}>
        <span class="round-done">🎉</span>
        <h3>{props.title}</h3>
      </Show>
      <p>
        {props.children}
        <Show when={props.returns.length > 0}>
          ，{formatDueAt(Math.min(...props.returns))}起{props.returning}会再来问你
        </Show>
        。
      </p>
      <div class="round-actions">
        <Show when={props.hasAnswers}>
          <button type="button" class="btn" onClick={props.onLookBack}>
            {props.lookBack}
          </button>
        </Show>
        <button type="button" class="btn btn-primary" onClick={props.onAgain}>
          {props.again}
        </button>
      </div>
    </div>
  );
}
