import type { QuizAnswer, QuizQuestion, SessionMessage } from './records/learning.ts';

/** A quiz as the chat shows it and the tutor reads it; empty without questions. */
export function renderQuizTranscript(
  questions: readonly QuizQuestion[],
  answers?: readonly QuizAnswer[],
): string {
  if (questions.length === 0) return '';
  const lines = questions.map(({ card_id, front, options }, index) => {
    const answer = answers?.find((each) => each.card_id === card_id);
    return [
      `${index + 1}. ${front}`,
      options.length > 0 && `   选项：${options.join(' ｜ ')}`,
      `   作答：${verdict(answer)}`,
    ]
      .filter(Boolean)
      .join('\n');
  });
  return [quizHeader(questions, answers), ...lines].join('\n');
}

/** The questions of a quiz that got a wrong answer; none is no wrong one. */
export function wrongAnswers({ questions, answers }: NonNullable<SessionMessage['quiz']>) {
  return questions.flatMap(({ card_id, front }) => {
    const answer = answers?.find((each) => each.card_id === card_id);
    return answer?.picked && !answer.correct ? { front, ...answer } : [];
  });
}

function quizHeader(questions: readonly QuizQuestion[], answers?: readonly QuizAnswer[]): string {
  if (!answers) return `【随堂测验共 ${questions.length} 题，学习者还没交卷】`;
  const right = answers.filter(({ correct }) => correct).length;
  const unanswered = answers.filter(({ picked }) => !picked).length;
  const wrong = answers.length - right - unanswered;
  return `【随堂测验共 ${answers.length} 题：答对 ${right} 题，答错 ${wrong} 题，没答 ${unanswered} 题】`;
}

function verdict(answer: QuizAnswer | undefined): string {
  if (!answer?.picked) return '没答';
  return answer.correct
    ? `${answer.picked}（答对）`
    : `${answer.picked}（答错，正确的是：${answer.expected}）`;
}
