/** Puts the readings of a knowledge point into words. */
import type { MasteryState } from '../../../shared/records/flashcard.ts';
import type { NextAction, NodeInsight } from '../../../shared/records/insight.ts';
import { MASTERY_TEXTS } from '../../ui/cardLabels.ts';

type InsightGroup = NextAction | 'collect';

/** Cards out of review never fall due: there is something left to do. */
export const groupOf = ({ next, mastery }: Pick<NodeInsight, 'next' | 'mastery'>): InsightGroup =>
  next === 'nothing' && mastery === 'muted' ? 'collect' : next;

/** In the order in which the groups are shown. */
export const INSIGHT_GROUPS: { group: InsightGroup; title: string; note: string }[] = [
  { group: 'add_cards', title: '先给它们出卡', note: '还没有卡，或者还有角度没卡考到；出完就进复习队列。' },
  { group: 'review', title: '现在能练的', note: '有卡到期或还没练过，答一轮就把读数拉回来。' },
  {
    group: 'check_gaps',
    title: '该查缺哪些角度了',
    note: '查一次就知道这个知识点还缺哪些角度；之后添过或删过卡，再查一次。',
  },
  { group: 'exam', title: '练稳了，可以来考', note: '这些点都记牢了，考试就考它们。' },
  {
    group: 'collect',
    title: '卡都没排进复习',
    note: '这些卡不会来问你。要练，就到闪卡管理里收藏它们，标了「不重要」的改回来。',
  },
  { group: 'nothing', title: '现在没有要练的', note: '接着按到期复习就行。' },
];

export const INSIGHT_ACTION_LABELS: Record<NextAction, string> = {
  add_cards: '出卡',
  review: '去复习',
  check_gaps: '查考点',
  exam: '去考试',
  nothing: '',
};

/** Those that need no cards aside. */
export const countHeld = (points: readonly NodeInsight[], ...held: MasteryState[]) =>
  points.filter(({ mastery, no_cards }) => held.includes(mastery) && !no_cards).length;

export function describeMastery({ mastery, fresh }: Pick<NodeInsight, 'mastery' | 'fresh'>): string {
  return MASTERY_TEXTS[mastery] + (mastery === 'unpracticed' ? `（${fresh} 张新的）` : '');
}

export function describeCoverage({
  card_level,
  coverage,
}: Pick<NodeInsight, 'card_level' | 'coverage'>): string {
  return {
    exempt: '已标为无需卡片',
    none: '没卡可练',
    unchecked: '没查过缺哪些角度',
    stale: '添过或删过卡，角度要重查',
    gaps: `还缺 ${coverage?.missing ?? 0} 个角度`,
    enough: '角度都考到了',
  }[card_level];
}

/** Empty before the first exam. */
export function describeExamLevel({ exam: { sittings, mean } }: Pick<NodeInsight, 'exam'>): string {
  return mean === null ? '' : `考过 ${sittings} 场，平均 ${Math.round(mean * 10) / 10}/10`;
}
