/** How flashcards are described, wherever they are shown. */
import { dayStart, formatDayKey, parseDayKey } from '../../shared/days.ts';
import type { MasteryState, ReviewCard } from '../../shared/records/flashcard.ts';
import { today } from './today.ts';

/** From 1 on. */
export const GRADE_LABELS = ['忘记', '困难', '良好', '简单'] as const;

export const IMPORTANCE_LABELS = ['不重要', '一般重要', '需掌握', '重中之重'] as const;

/** How well a node's cards are remembered, in the order in which a map's are counted. */
export const MASTERY_TEXTS: Record<MasteryState, string> = {
  strong: '都还记得',
  growing: '记得七成上下',
  weak: '忘得比较多',
  unpracticed: '卡还没练过',
  muted: '卡都没排进复习',
  uncarded: '还没有卡',
};

const DAY_MS = 86_400_000;
/** In days: from here on a card counts as mastered. */
const MASTERED_STABILITY = 21;

/** Days of the calendar, of which not all last 24 hours: late at night, what is due in the morning is due tomorrow. */
const daysUntil = (time: number) =>
  Math.round((dayStart(new Date(time * 1000)).getTime() - parseDayKey(today()).getTime()) / DAY_MS);

function daysAhead(days: number): string {
  if (days < 30) return `${days} 天后`;
  if (days < 365) return `${Math.round(days / 30)} 个月后`;
  return `${(days / 365).toFixed(1)} 年后`;
}

/** When a card is due, in Unix seconds, for lists. */
export function formatDueIn(time: number | null): string {
  if (!time || time * 1000 <= Date.now()) return '已到期';
  const days = daysUntil(time);
  return days <= 0 ? '今天到期' : daysAhead(days);
}

/** The same, told after a review. */
export function formatNextReview(time: number | null): string {
  if (!time || daysUntil(time) <= 0) return formatDueIn(time);
  const days = daysUntil(time);
  return days === 1 ? '明天复习' : `${daysAhead(days)}复习`;
}

/** The same to the minute, for who waits for the card. */
export function formatDueAt(time: number): string {
  const due = new Date(Math.ceil(time / 60) * 60_000);
  const day =
    ['今天', '明天'][daysUntil(due.getTime() / 1000)] ?? `${due.getMonth() + 1}月${due.getDate()}日`;
  return `${day} ${due.toTimeString().slice(0, 5)} `;
}

/** When a node can be recalled again. */
export function formatNextRecall(time: number | null): string {
  if (time === null) return '下次到期时间还没排上';
  const days = daysUntil(time);
  if (days <= 0) return '今天就能再回想一遍';
  return days === 1 ? '明天再回想一遍' : `${days} 天后再回想一遍`;
}

type CardOrigin = Pick<ReviewCard, 'course_name' | 'lesson_title' | 'segment_title' | 'segment_id'>;

/** Where a card comes from within its course. */
export function cardLessonLabel({ lesson_title, segment_title, segment_id }: CardOrigin): string {
  return lesson_title.trim() || segment_title.trim() || (segment_id ? `片段 #${segment_id}` : '自己整理');
}

export function cardSourceLabel(card: CardOrigin): string {
  return [card.course_name, cardLessonLabel(card)].filter(Boolean).join(' · ');
}

export function formatCardDate(time: number): string {
  return time ? formatDayKey(new Date(time * 1000)).replaceAll('-', '/') : '—';
}

export function cardStateLabel({
  state,
  repetitions,
  stability,
}: Pick<ReviewCard, 'state' | 'repetitions' | 'stability'>): string {
  if (state === 0 || repetitions === 0) return '新卡';
  if (state !== 2) return '学习中';
  return stability >= MASTERED_STABILITY ? '已掌握' : '已复习';
}

type CardMarks = Pick<ReviewCard, 'importance' | 'no_cards' | 'collected'>;

/** What keeps a card from the review though it is collected; empty when it comes up. */
export function reviewObstacle({ importance, no_cards }: Omit<CardMarks, 'collected'>): string {
  if (no_cards) return '它的知识点标了「无需卡片」';
  return importance === 0 ? '它标了「不重要」' : '';
}

export const isOutOfReview = (card: CardMarks) => !card.collected || reviewObstacle(card) !== '';
