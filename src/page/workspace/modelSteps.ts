/** What models do to an open map, wherever they were asked: each of their steps can be taken back from here as a whole. */
import { batch } from 'solid-js';
import type { OpenMap } from './openMap.ts';
import type { UndoManager } from './undo.ts';

export function createModelSteps({ mm, inTurn }: Pick<OpenMap, 'mm' | 'inTurn'>, undo: UndoManager) {
  /** The number of each step in the undo history, by the version of the map that it has led to. */
  const turns = new Map<number, number>();
  /** Up to which version all steps are known; null for a map that was just opened. */
  let since: number | null = null;

  /** The number of a step in the undo history; 0 when it isn't there. */
  const turnOf = (version: number) => turns.get(version) ?? 0;

  return {
    /** Another map is shown. */
    forget(): void {
      turns.clear();
      since = null;
    },
    /** The step that has led to this version is in the undo history already. */
    know: (version: number) => void turns.set(version, 0),
    /** Comes after the map itself is up to date. */
    catchUp: () =>
      inTurn(async () => {
        const { mindmap } = mm.mindmapState;
        if (!mindmap) return;
        const steps = await desktopAPI.db.modelSteps(mindmap.id, since);
        since = Math.max(since ?? 0, mindmap.version, ...steps.map(({ version }) => version));
        batch(() => {
          for (const change of steps) {
            if (turns.has(change.version)) continue;
            turns.set(change.version, undo.recordTurn({ change, folding: new Map() }));
          }
        });
      }).catch((error) => console.error('Failed to read what models have changed:', error)),
    turnOf,
    /** Only the newest one can be taken back as a whole. */
    canTakeBack: (version: number) => undo.isNewestAiTurn(turnOf(version)),
    takeBack: (version: number) => undo.undoAiTurn(turnOf(version)),
  };
}
