/** Lets the learner take back what the tutor has changed on the map. */
import { batch } from 'solid-js';
import { appliedStep } from '../../shared/appliedChanges.ts';
import type { SessionMessage } from '../../shared/records/learning.ts';
import type { WorkspaceScope } from '../workspace/scope.ts';

export function createTurnUndo({ mm, cv, undo, modelSteps, playback, inTurn }: WorkspaceScope) {
  /** The numbers in the undo history of the turns that were too old for it. */
  const earlier = new Map<string, number>();
  const keyOf = (sessionId: number, { nodeChanges }: SessionMessage) =>
    `${sessionId}/${nodeChanges?.markerId}`;

  /** What was taken back already, or lies on another map, stays out. */
  const changesHere = ({ nodeChanges }: SessionMessage) =>
    nodeChanges?.changes.filter(({ nodeId }) => mm.mindmapState.nodes.has(String(nodeId))) ?? [];

  function turnOf(sessionId: number, message: SessionMessage): number {
    const { version = 0 } = message.nodeChanges ?? {};
    const isHere = changesHere(message).length > 0;
    return (isHere && (modelSteps.turnOf(version) || earlier.get(keyOf(sessionId, message)))) || 0;
  }

  function highlight(message: SessionMessage): void {
    const { changes = [] } = message.nodeChanges ?? {};
    cv.setHighlightedNodes(new Set(changes.map(({ nodeId }) => String(nodeId))));
  }

  return {
    highlight,
    changesHere,
    /** Once the map is there. */
    async restore(sessionId: number, messages: readonly SessionMessage[]): Promise<void> {
      await modelSteps.catchUp();
      await inTurn(async () => {
        const { mindmap } = mm.mindmapState;
        const found = messages.filter((message) => changesHere(message).length > 0);
        if (!mindmap || found.length === 0) return;
        const missing = found.filter((message) => turnOf(sessionId, message) === 0);
        batch(() => {
          const steps = missing.map((message) => appliedStep(mindmap.id, changesHere(message)));
          const numbers = undo.recordEarlierTurns(steps.map((change) => ({ change, folding: new Map() })));
          missing.forEach((message, index) => void earlier.set(keyOf(sessionId, message), numbers[index]!));
          highlight(found.at(-1)!);
        });
      });
    },

    canTakeBack: (sessionId: number, message: SessionMessage) =>
      undo.isNewestAiTurn(turnOf(sessionId, message)),
    /** The newest turns of the map, given oldest first. Whether all of them are gone now. */
    async takeBack(sessionId: number, turns: readonly SessionMessage[]): Promise<boolean> {
      playback.stop();
      for (const turn of turns.toReversed()) {
        const number = turnOf(sessionId, turn);
        if (!undo.isNewestAiTurn(number)) return false;
        await undo.undoAiTurn(number);
        if (undo.isNewestAiTurn(number)) return false;
      }
      cv.clearHighlightedNodes();
      return true;
    },
  };
}
