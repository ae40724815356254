/*
 * Lists a graded paper: its total, then each question with the answer, mark and feedback. Texts
 * that were never handed in come separately, keyed by ordinal, so a question without one gets
 * undefined and shows no such block. A total or score of null means that no mark was given and is
 * kept apart from 0.
 */
import { For, Show } from 'solid-js';
import { EXAM_PASS_MEAN, type ExamAnswer, type ExamPaper } from '../../../shared/records/exam.ts';

/** A graded paper: the mark, and for every question what was good and what was missing. */
export function ExamResult(props: { paper: ExamPaper; unsent: Readonly<Record<number, string>> }) {
  return (
    <>
      <p class="exam-lead exam-mark">
        这次考了 <strong>{props.paper.total === null ? '没批出分数' : `${props.paper.total} 分`}</strong>。
      </p>
      <For each={props.paper.answers}>
        {(answer) => <GradedAnswer answer={answer} unsent={props.unsent[answer.ordinal]} />}
      </For>
    </>
  );
}

function GradedAnswer(props: { answer: ExamAnswer; unsent: string | undefined }) {
  // Blanks alone count as unwritten. When feedback is empty, this decides what is said instead: a
  // written answer was not graded, an unwritten one gets 0.
  const isWritten = () => props.answer.answer.trim() !== '';
  return (
    <section class="exam-question">
      <header>
        <span>第 {props.answer.ordinal} 题</span>
        <span>{props.answer.node_title}</span>
        <Show when={props.answer.score !== null}>
          <output classList={{ passed: props.answer.score! >= EXAM_PASS_MEAN }}>
            {props.answer.score} / 10
          </output>
        </Show>
      </header>
      <h3>{props.answer.question}</h3>
      <Show when={isWritten()}>
        <p class="exam-written">{props.answer.answer}</p>
      </Show>
      <Show when={props.unsent}>
        <div class="exam-written">
          <p class="exam-note">卷子是在别处交的，你在这里写的没有交上去：</p>
          {props.unsent}
        </div>
      </Show>
      <p>{props.answer.feedback || (isWritten() ? '这一题这次没批出来。' : '这一题没写，按 0 分记。')}</p>
      <Show when={props.answer.card_live === 1}>
        <p class="exam-note">这个考点已经补了一张复习卡，到期复习时会再来问你。</p>
      </Show>
    </section>
  );
}
