/** Lets the learner take back what the tutor has changed on the map. */
import { batch } from 'solid-js';
import { appliedStep } from '../../shared/appliedChanges.ts';
import type { NodeChange, SessionMessage } from '../../shared/records/learning.ts';
import { recordAiTurn } from '../panel/aiChanges.ts';
import type { WorkspaceScope } from '../workspace/scope.ts';

export function createTurnUndo(scope: WorkspaceScope) {
  const { mm, cv, undo, playback, inTurn } = scope;
  /** The number that a turn has in the undo history. Classes count their own turns, each from one. */
  const turns = new Map<string, number>();
  const keyOf = (sessionId: number, { nodeChanges }: SessionMessage) =>
    `${sessionId}/${nodeChanges?.markerId}`;

  const stepOf = (changes: readonly NodeChange[]) => ({
    change: appliedStep(mm.mindmapState.mindmap!.id, changes),
    folding: new Map<string, number>(),
  });
  const highlight = (changes: readonly NodeChange[]) =>
    cv.setHighlightedNodes(new Set(changes.map(({ nodeId }) => String(nodeId))));

  return {
    record(sessionId: number, message: SessionMessage): void {
      const key = keyOf(sessionId, message);
      if (turns.has(key)) return;
      batch(() => {
        const turn = recordAiTurn(scope, message.nodeChanges?.changes ?? []);
        if (turn) turns.set(key, turn);
      });
    },

    /** Once the map is there. What was taken back already, or lies on another map, stays out. */
    restore(sessionId: number, messages: readonly SessionMessage[]): void {
      void inTurn(async () => {
        const { mindmap, nodes } = mm.mindmapState;
        if (!mindmap) return;
        const found = messages.flatMap((message) => {
          const key = keyOf(sessionId, message);
          const changes =
            message.nodeChanges?.changes.filter(({ nodeId }) => nodes.has(String(nodeId))) ?? [];
          return changes.length > 0 && !turns.has(key) ? { key, changes } : [];
        });
        if (found.length === 0) return;
        batch(() => {
          const numbers = undo.recordEarlierTurns(found.map(({ changes }) => stepOf(changes)));
          found.forEach(({ key }, index) => void turns.set(key, numbers[index]!));
          highlight(found.at(-1)!.changes);
        });
      });
    },

    canTakeBack(sessionId: number, message: SessionMessage): boolean {
      return undo.isNewestAiTurn(turns.get(keyOf(sessionId, message)) ?? 0);
    },
    async takeBack(sessionId: number, message: SessionMessage): Promise<void> {
      playback.stop();
      await undo.undoAiTurn(turns.get(keyOf(sessionId, message)) ?? 0);
      cv.clearHighlightedNodes();
    },
  };
}
