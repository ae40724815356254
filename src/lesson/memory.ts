/**
 * What the tutor remembers of a class beyond the step under way, whose conversation he reads as it was: what the learner has
 * told, what he got wrong, and how the step before has ended.
 */
import { MARKERS } from '../ai/prompts/learning/markers.ts';
import { quotedMessage } from '../ai/prompts/learning/transcript.ts';
import { shorten } from '../shared/cutText.ts';
import { wrongAnswers } from '../shared/quiz.ts';
import type { SessionMessage } from '../shared/records/learning.ts';
import { isTutorsTurn, onlyGoesOn } from './occasion.ts';

const WORDS_MAX_CHARS = 600;
/** So that a long question leaves room for others. */
const SENTENCE_MAX_CHARS = 120;

/** His own sentences, without those that only say "go on" and without what he quotes. */
export function learnerWords(earlier: readonly SessionMessage[]): string {
  const sentences: string[] = [];
  let room = WORDS_MAX_CHARS;
  for (const { role, content, llmLogId } of earlier.toReversed()) {
    const own = content.replace(/^>.*$/gm, '').replace(/\s+/g, ' ').trim();
    // An AI may have sat in his seat.
    if (role !== 'user' || llmLogId || onlyGoesOn(own)) continue;
    const sentence = shorten(own, SENTENCE_MAX_CHARS);
    room -= sentence.length;
    if (room < 0) break;
    sentences.unshift(`- ${sentence}`);
  }
  return segment(MARKERS.learnerWords, '前面各步里的原话，最新的在最后；他讲到自己的情况一直有效', sentences);
}

export function learnerMistakes(earlier: readonly SessionMessage[]): string {
  const mistakes = earlier
    .flatMap(({ quiz }) => (quiz ? wrongAnswers(quiz) : []))
    .map(({ front, picked, expected }) => `- ${front}｜他答：${picked}｜正确的是：${expected}`);
  return segment(MARKERS.learnerMistakes, '前面各步的随堂测验；讲到相关的内容时，先把这一处说准', mistakes);
}

/** The last turn of the step before, with what it answers. When a quiz was gone through, also what that was about. */
export function lastExchange(earlier: readonly SessionMessage[]): string {
  const turns = earlier.flatMap((message, index) => (isTutorsTurn(message) ? index : []));
  const [beforeThat = -1, before = -1, last] = [turns.at(-3), turns.at(-2), turns.at(-1)];
  if (last === undefined) return '';
  const isReview = earlier.slice(before + 1, last).some(({ quiz }) => quiz?.answers);
  const exchange = earlier
    .slice((isReview ? beforeThat : before) + 1)
    .filter(({ quiz }) => !quiz || quiz.answers);
  return segment(MARKERS.lastExchange, '他说「刚才」，指的多半是这里', [
    exchange.map(quotedMessage).join('\n\n'),
  ]);
}

function segment(marker: string, note: string, lines: readonly string[]): string {
  return lines.length > 0 ? [`${marker}（${note}）`, ...lines].join('\n') : '';
}
