/**
 * What the tutor remembers beyond the step under way, whose conversation he reads as it was: what the learner has told and
 * got wrong, also in other lessons of the course, what the cards say, and how the step before has ended.
 */
import { MARKERS } from '../ai/prompts/learning/markers.ts';
import { quotedMessage } from '../ai/prompts/learning/transcript.ts';
import type { EarlierMessage } from '../db/learnerMessages.ts';
import { listNewestSummaries } from '../db/maps/mindmaps.ts';
import { shorten } from '../shared/cutText.ts';
import { deckToPlainText } from '../shared/deckText.ts';
import { wrongAnswers } from '../shared/quiz.ts';
import type { LearningSession, SessionMessage } from '../shared/records/learning.ts';
import type { Mistake } from './mistakes.ts';
import { isTutorsTurn, onlyGoesOn } from './occasion.ts';

const WORDS_MAX_CHARS = 800;
/** Of other lessons. */
const WISHES_MAX_CHARS = 1_000;
/** What is longer is mostly a text that he has brought along, and would leave no room for others. */
const MESSAGE_MAX_CHARS = 400;
const SUMMARY_MAX_CHARS = 60;
const MOST_CARDS = 80;

/** What the learner has said, without "go on" and what he quotes; of other lessons, how he is and how he wants to be taught. */
export function learnerWords(
  earlier: readonly SessionMessage[],
  otherLessons: readonly EarlierMessage[],
): string {
  const before = otherLessons.flatMap(({ lesson, message, isAnswer }) => {
    const own = ownWords(message);
    return tellsOfHimself(own, isAnswer) ? inLesson(lesson, own) : [];
  });
  const said = earlier.flatMap((message) => ownWords(message) || []);
  return segment(
    MARKERS.learnerWords,
    '别的课和这节课前面各步里的原话，各自最新的在最后。读整段话来判断：他的情况、他要一直这样讲的，现在也照做；只为当时那一处提的要求（先讲哪里、跳过什么、考几题），已经过去。他说错了、当时还没讲到的，讲到时说准',
    [...latest(before, WISHES_MAX_CHARS), ...latest(said, WORDS_MAX_CHARS)].map((each) => `- ${each}`),
  );
}

const TELLS_OF_HIMSELF =
  /我|讲|说|举|点|(?<![区分级类性])别|不要|请|希望|太(?!阳)|\b(?:I|my|please|more|less)\b/i;
/** Beside an answer to the tutor's own question, which tells of many things. */
const TELLS_HOW_TO_TEACH = /讲|举例|别再|不要再/;
/** A question, or what he knew already of what was taught then. */
const IS_OVER = /[?？吗呢]|什么|怎[么样]|为何|哪|跳过|会了/;

function tellsOfHimself(own: string, isAnswer: boolean): boolean {
  const tells = isAnswer ? TELLS_HOW_TO_TEACH : TELLS_OF_HIMSELF;
  return own.split(/(?<=[。！？!?])/).some((sentence) => tells.test(sentence) && !IS_OVER.test(sentence));
}

/** Empty when he has only gone on. */
function ownWords({ role, content, llmLogId }: SessionMessage): string {
  // An AI may have sat in his seat.
  if (role !== 'user' || llmLogId) return '';
  const own = content.replace(/^>.*$/gm, '').replace(/\s+/g, ' ').trim();
  return onlyGoesOn(own) ? '' : own;
}

/** As many of the last ones as have room. Half a message can say the opposite of the whole. */
function latest(texts: readonly string[], maxChars: number): string[] {
  let room = maxChars;
  const chosen = texts.toReversed().filter((text) => {
    const hasRoom = text.length <= Math.min(room, MESSAGE_MAX_CHARS);
    if (hasRoom) room -= text.length;
    return hasRoom;
  });
  return chosen.toReversed();
}

/** With what he has picked, as far as these conversations tell it. */
export function learnerMistakes(mistakes: readonly Mistake[], messages: readonly SessionMessage[]): string {
  const wrong = messages.flatMap(({ quiz }) => (quiz ? wrongAnswers(quiz) : []));
  const picks = new Map(wrong.map(({ card_id, picked }) => [card_id, picked]));
  const lines = mistakes.map(({ cardId, lesson, question, correction, rightSince }) => {
    const picked = cardId !== null && picks.get(cardId);
    const right = rightSince.map(({ front, correct_answer }) => `${front}（他答：${correct_answer}）`);
    return [
      inLesson(lesson, question),
      picked && `他答：${picked}`,
      correction,
      right.length > 0 && `此后答对：${right.join('；')}`,
    ]
      .filter(Boolean)
      .join('｜');
  });
  return segment(
    MARKERS.learnerMistakes,
    '随堂测验、复习和考试里答错或没有答全，同一道题以后也没有答对的；讲到相关的内容时，先把这一处说准。「此后答对」是他后来在同一个知识点上答对的别的题：它们足以说明这一处已经弄懂的，就不再当作错处提起',
    lines.map((line) => `- ${line}`),
  );
}

const inLesson = (lesson: string, text: string) => (lesson ? `「${lesson}」这一课：${text}` : text);

/** What the newest cards say that were there before this step. Those that it has made stand in its conversation. */
export function earlierCards(
  { mindmap_id }: Pick<LearningSession, 'mindmap_id'>,
  said: readonly SessionMessage[],
): string {
  const changes = said.flatMap(({ nodeChanges }) => nodeChanges?.changes ?? []);
  const made = changes.flatMap(({ type, nodeId }) => (type === 'create' ? nodeId : []));
  const cards = mindmap_id === null ? [] : listNewestSummaries(mindmap_id, made, MOST_CARDS);
  const lines = cards.toReversed().map(({ id, title, content, description }) => {
    const summary = (content.trim() || deckToPlainText(description)).replace(/\s+/g, ' ');
    return `#${id} ${title.trim()}｜${shorten(summary, SUMMARY_MAX_CHARS)}`;
  });
  return segment(
    MARKERS.cardSummaries,
    '这一步以前就在图上的卡片，最新的在最后；讲到同一个对象，说法要与它们一致，有出入就先用 load_nodes 核对，哪一边错了就改正哪一边',
    lines,
  );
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
