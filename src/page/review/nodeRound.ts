/** A round of knowledge points to recall, and how each one went. */
import { createEffect, createSignal, on } from 'solid-js';
import { coveredTitle } from '../../shared/recallUnits.ts';
import type { RecallDueItem, RecallGrade, RecallStats } from '../../shared/records/recall.ts';
import type { HostData } from '../ui/hostData.ts';
import { createRound } from './round.ts';

export function createNodeRound(stats: HostData<RecallStats>) {
  const [grades, setGrades] = createSignal<ReadonlyMap<number, RecallGrade>>(new Map());
  const round = createRound<RecallDueItem>({
    read: () => {
      void stats.reload();
      return desktopAPI.recall.listDue();
    },
    due: () => stats()?.due,
    failure: '加载到期知识点失败，请重试',
    onStart: () => setGrades(new Map()),
  });

  const grade = () => grades().get(round.current()?.node_id ?? 0);

  /** Who recalls a node recalls those below it, too, and may do so on another device: they are not asked for once more. */
  async function dropRecalled(): Promise<void> {
    const due = new Set((await desktopAPI.recall.listDue()).map(({ node_id }) => node_id));
    const asked = round.current()?.node_id;
    round.drop(({ node_id }) => !due.has(node_id) && !grades().has(node_id) && node_id !== asked);
  }
  createEffect(
    on(
      [stats, round.index, grades],
      () => dropRecalled().catch((cause) => console.error('Failed to read what is still due:', cause)),
      { defer: true },
    ),
  );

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
