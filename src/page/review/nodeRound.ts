/** A round of knowledge points to recall, and how each one went. */
import { createSignal } from 'solid-js';
import { coveredTitle } from '../../shared/recallUnits.ts';
import type { RecallDueItem, RecallGrade } from '../../shared/records/recall.ts';
import { createHostData } from '../ui/hostData.ts';
import { usePoll } from '../ui/poll.ts';
import { createRound } from './round.ts';

export function createNodeRound() {
  const [grades, setGrades] = createSignal<ReadonlyMap<number, RecallGrade>>(new Map());
  const stats = createHostData('recall statistics', () => desktopAPI.recall.stats());
  usePoll(60_000, stats.reload);
  const round = createRound<RecallDueItem>({
    read: () => {
      void stats.reload();
      return desktopAPI.recall.listDue();
    },
    failure: '加载到期知识点失败，请重试',
    onStart: () => setGrades(new Map()),
  });

  const grade = () => grades().get(round.current()?.node_id ?? 0);

  return {
    ...round,
    stats,
    /** By node. */
    grades,
    grade,
    /** Until it is recalled, without what it says itself of the node. */
    title(): string {
      const whole = round.current()?.title ?? '';
      return grade() ? whole : coveredTitle(whole);
    },
    keep(grade: RecallGrade): void {
      setGrades((before) => new Map(before).set(grade.node_id, grade));
      void stats.reload();
    },
    moveTo(next: number): void {
      round.moveTo(next);
      void stats.reload();
    },
  };
}

export type NodeRound = ReturnType<typeof createNodeRound>;
