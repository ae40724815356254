/** What a turn of the tutor is for. It follows from where the class stands and from what the learner has just said. */
import type { SessionMessage } from '../shared/records/learning.ts';

export type Occasion =
  /** A part of a step is taught. */
  | 'teach'
  /** A step begins. */
  | 'preview'
  /** A step would begin, but the learner has something to say first. */
  | 'questionFirst'
  /** The plan is taught: what the text has left over, then the whole lesson once more. */
  | 'recap'
  /** That was done too. */
  | 'farewell'
  /** The learner asks about the quiz that lies before him. */
  | 'openQuiz'
  /** He has handed it in. */
  | 'quizReview';

/** A quiz that the learner's words are about, rather than the lesson. */
export interface QuizAtHand {
  occasion: 'openQuiz' | 'quizReview';
  paper: SessionMessage;
}

/** First one that was handed in and not gone through: the tutor may have failed. Then the newest, if he asks about it. */
export function quizAtHand(messages: readonly SessionMessage[], asksAboutIt: boolean): QuizAtHand | null {
  const awaitsReview = ({ quiz }: SessionMessage, index: number) =>
    quiz?.answers &&
    quiz.questions.length > 0 &&
    !messages.slice(Math.max(index + 1, quiz.handedInAt ?? 0)).some(isTutorsTurn);
  const handedIn = messages.findLast(awaitsReview);
  if (handedIn) return { occasion: 'quizReview', paper: handedIn };

  const at = messages.findLastIndex(({ quiz }) => quiz);
  const paper = messages[at];
  const hasGoneOn = messages
    .slice(at + 1)
    .some(({ role, content }) => role === 'user' && (onlyGoesOn(content) || skipsAhead(content)));
  return asksAboutIt && paper && !paper.quiz!.answers && !hasGoneOn ? { occasion: 'openQuiz', paper } : null;
}

/** Where a class stands that is in no quiz, by what was said for its step. A place behind the last step is the end. */
export function lessonOccasion(
  said: readonly SessionMessage[],
  stepIndex: number,
  stepCount: number,
  asksSomething: boolean,
  /** What the learner has just said makes the preview needless. */
  skipsPreview = false,
): Occasion {
  const own = said.filter(({ step }) => step === stepIndex);
  const turns = own.filter(isTutorsTurn);
  if (stepIndex >= stepCount && stepCount > 0) {
    return turns.some(({ action }) => action === 'recap_segment') ? 'farewell' : 'recap';
  }
  // Whoever opens a step with questions gets his answers, and the preview after them.
  const isOpened =
    skipsPreview ||
    turns.some(({ action }) => action === 'preview_segment') ||
    own.some(({ role, content }) => role === 'user' && (onlyGoesOn(content) || wantsToSkip(content)));
  if (isOpened) return 'teach';
  return asksSomething ? 'questionFirst' : 'preview';
}

export function isTutorsTurn({ role, action }: SessionMessage): boolean {
  return role === 'assistant' && action !== 'quiz';
}

const GOES_ON =
  /^(?:开始|上课|进入新课|继续|接着|往下|下一[步个段]|跳过(?:这[道份]?(?:题|测验))?|讲|听|懂|明白|知道|清楚|没有?问题|谢谢|老师|请|你|我|都|就|好|的|了|吧|啊|嗯|哦|行|对|可以|ok|okay|yes|got it|go on|continue|next|[\s\p{P}])*$/iu;

/** Whether the learner has said no more than that he follows. */
export function onlyGoesOn(words: string): boolean {
  return !/[?？]/.test(words) && GOES_ON.test(words);
}

const SKIPS =
  /(?<!别|不想|(?<!要)不要)[跳略]过(?!了)|不用再?讲|(?<![不没]|没有|没怎么)(?:(?<!学)会了(?!解)|学过|掌握了|早就?(?:知道|学会))|我都?会(?=$|[\s\p{P}])|\bskip\b|\balready know\b|\bknow (?:this|that|it) already\b/iu;

/** Whether he claims to know already what would come now. What he has forgotten he wants to hear again. */
export function wantsToSkip(words: string): boolean {
  return !/[?？忘]/.test(words) && SKIPS.test(words);
}

/** The same, beside a quiz, of what comes after it. */
export function skipsAhead(words: string): boolean {
  return wantsToSkip(words) && !/题|卷|测验|quiz|question/i.test(words);
}
