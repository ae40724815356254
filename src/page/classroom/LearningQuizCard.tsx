import './quizCard.css';
import { createMemo, For, onCleanup, onMount, Show } from 'solid-js';
import { QUESTION_TYPES } from '../../shared/questionTypes.ts';
import type { QuizAnswer, QuizQuestion } from '../../shared/records/learning.ts';
import { CollectButton } from '../ui/CollectButton.tsx';
import { shuffledOptions } from './shuffledOptions.ts';

interface LearningQuizCardProps {
  questions: readonly QuizQuestion[];
  /** There once the quiz has been handed in. */
  answers?: readonly QuizAnswer[];
  /** The tutor is going through it now. */
  isInReview: boolean;
  /** The send button hands it in. */
  isNext: boolean;
  /** He has had it before him for a while. */
  onNoticed: () => void;
  /** Who can hand it in: nobody once the class is over. */
  answeredBy: 'learner' | 'ai' | 'nobody';
  /** What is ticked so far, by card. */
  picks: Readonly<Record<number, string>>;
  onPick: (cardId: number, option: string) => void;
  /** By card; one that is gone is missing. */
  collected: Readonly<Record<string, boolean>>;
  onCollect: (cardId: number, collected: boolean) => void;
}

const NOTICE_MS = 3000;

const HOW_TO_ANSWER = {
  learner: '答完点下面的发送交卷',
  ai: '由替身来答',
  nobody: '没有交卷',
};

/** The quiz at the end of a teaching turn, open and with its marks. */
export function LearningQuizCard(props: LearningQuizCardProps) {
  let header!: HTMLElement;
  onMount(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const observer = new IntersectionObserver(
      ([entry]) => {
        if (entry!.isIntersecting) timer ??= setTimeout(props.onNoticed, NOTICE_MS);
      },
      { threshold: 0.5 },
    );
    observer.observe(header);
    onCleanup(() => {
      observer.disconnect();
      clearTimeout(timer);
    });
  });

  const total = () => props.questions.length;
  const isHandedIn = () => Boolean(props.answers?.length);
  const right = () => props.answers?.filter(({ correct }) => correct).length ?? 0;
  const answered = () => props.questions.filter(({ card_id }) => props.picks[card_id]?.trim()).length;

  const openNote = () => {
    if (props.answeredBy === 'ai') return '替身正在上课，这份卷子由它来交；想自己答，先点下面的「停止」';
    if (props.answeredBy === 'nobody') return '这节课上完了。想补做这份卷子，先在课程列表里点「重新上课」';
    if (answered() > 0) {
      return `已答 ${answered()}/${total()}，点下面的发送交卷，老师当堂讲你答错与没答的那几题`;
    }
    return props.isNext
      ? '一道都没答：点发送就是交白卷，老师会把这一步的考点补讲一遍'
      : '一道都没答：卷子先留着，选好答案再点发送就交卷';
  };

  /** What was wrong or left out has been collected by itself. */
  const collectNote = () => {
    const flags = props.questions.map(({ card_id }) => props.collected[card_id]);
    if (!flags.includes(true)) return '想再练的考点，点那道题右边的「收藏」，收下来的才排进复习';
    return flags.includes(false)
      ? '已收藏的题会排进复习；别的考点想再练，也点那道题右边的「收藏」'
      : '已收藏的题会排进复习，不用再点';
  };

  return (
    <section class="quiz" aria-label="随堂测验">
      <header ref={header}>
        <strong>随堂测验</strong>
        <span>
          {isHandedIn()
            ? `共 ${total()} 题，答对 ${right()} 题`
            : `共 ${total()} 题，${HOW_TO_ANSWER[props.answeredBy]}`}
        </span>
      </header>
      <ol>
        <For each={props.questions}>
          {(question) => (
            <Question
              question={question}
              answer={props.answers?.find(({ card_id }) => card_id === question.card_id)}
              isHandedIn={isHandedIn()}
              isClosed={isHandedIn() || props.answeredBy !== 'learner'}
              picked={props.picks[question.card_id] ?? ''}
              onPick={(option) => props.onPick(question.card_id, option)}
              collected={props.collected[question.card_id]}
              onCollect={(collected) => props.onCollect(question.card_id, collected)}
            />
          )}
        </For>
      </ol>
      <footer>
        <Show when={isHandedIn()} fallback={openNote()}>
          <Show when={props.isInReview}>
            <p>已交卷，老师正在讲评</p>
          </Show>
          <p>{collectNote()}</p>
        </Show>
      </footer>
    </section>
  );
}

interface QuestionProps {
  question: QuizQuestion;
  answer?: QuizAnswer;
  isHandedIn: boolean;
  isClosed: boolean;
  picked: string;
  onPick: (option: string) => void;
  collected?: boolean;
  onCollect: (collected: boolean) => void;
}

function Question(props: QuestionProps) {
  const options = createMemo(() => {
    const { card_id, question_type, options } = props.question;
    return QUESTION_TYPES[question_type].choices ?? shuffledOptions(card_id, options);
  });
  const mark = () => {
    if (!props.answer) return '';
    if (props.answer.correct) return 'right';
    return props.answer.picked ? 'wrong' : 'skipped';
  };
  const markOf = (option: string) => {
    if (!props.isHandedIn) return option === props.picked ? 'picked' : '';
    if (option === props.answer?.expected) return 'right';
    return option === props.answer?.picked ? 'wrong' : '';
  };

  return (
    <li class={`quiz-question ${mark()}`}>
      <div class="quiz-front">
        <span>{props.question.front}</span>
        <Show when={props.collected !== undefined}>
          <CollectButton
            class="quiz-collect"
            collected={props.collected!}
            onToggle={() => props.onCollect(!props.collected)}
          />
        </Show>
      </div>
      <div
        class="quiz-options"
        classList={{ short: QUESTION_TYPES[props.question.question_type].choices !== null }}
      >
        <For each={options()}>
          {(option) => (
            <button
              type="button"
              class={`quiz-option ${markOf(option)}`}
              aria-pressed={option === props.picked}
              disabled={props.isClosed}
              onClick={() => props.onPick(option)}
            >
              {option}
            </button>
          )}
        </For>
      </div>
      <Show when={props.answer && !props.answer.correct && props.answer}>
        {(answer) => (
          <p class="quiz-verdict">
            {answer().picked ? `你选的：${answer().picked}` : '没答'}
            <br />
            正确的是：{answer().expected}
          </p>
        )}
      </Show>
    </li>
  );
}
