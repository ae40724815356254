import { createEffect, on } from 'solid-js';
import { useNarrowScreen } from '../ui/narrowScreen.ts';
import type { LeftPanel, WorkspaceScope } from '../workspace/scope.ts';

/**
 * A lecture has the whole map to itself: the panel beside it folds, and opens again when the lecture is over. During a class
 * that is where the learner answers.
 */
export function makeRoomForLectures(
  { playback, leftPanel, openLeftPanel }: WorkspaceScope,
  isInClass: () => boolean,
): void {
  const isNarrow = useNarrowScreen();
  let folded: LeftPanel | null = null;
  /** Words that show nothing on the map can be read in the panel meanwhile. */
  const showsCards = () => playback.steps().some(({ nodeId }) => nodeId !== null);
  createEffect(
    on(
      // One that was left the last time waits without taking any room.
      () => playback.active() && !playback.paused() && (isNarrow() || showsCards()),
      (isHeard) => {
        if (!isHeard || leftPanel() === null) return;
        folded = leftPanel();
        openLeftPanel(null);
      },
    ),
  );
  createEffect(
    on(
      playback.active,
      (isActive) => {
        if (isActive) return;
        if (leftPanel() === null) openLeftPanel(folded ?? (isInClass() ? 'lesson' : null));
        folded = null;
      },
      { defer: true },
    ),
  );
}
