import { createEffect, on } from 'solid-js';
import { usePhone } from '../ui/narrowScreen.ts';
import type { LeftPanel, WorkspaceScope } from '../workspace/scope.ts';

/**
 * A lecture has the whole map to itself: the panel beside it folds, and opens again when the lecture is over. During a class
 * that is where the learner answers, after a lecture as after a recall. On a phone, where the panel hides the map, he goes
 * back to the map after a recall. What the tutor says about a quiz is heard beside its marks.
 */
export function makeRoom(
  { cv, playback, leftPanel, openLeftPanel }: WorkspaceScope,
  isInClass: () => boolean,
  showsMarks: () => boolean,
): void {
  const isPhone = usePhone();
  let folded: LeftPanel | null = null;
  /** Words that show nothing on the map can be read in the panel meanwhile, and answered there. */
  const showsCards = () => playback.steps().some(({ nodeId }) => nodeId !== null);
  const goOn = () => {
    if (leftPanel() === null && !playback.active()) openLeftPanel(folded ?? (isInClass() ? 'lesson' : null));
    folded = null;
  };

  createEffect(
    on(
      // One that was left the last time waits without taking any room.
      () => playback.active() && !playback.paused() && showsCards(),
      (isHeard) => {
        const isAboutMarks = playback.isUnasked() && showsMarks();
        if (!isHeard || isAboutMarks || leftPanel() === null) return;
        folded = leftPanel();
        openLeftPanel(null);
      },
    ),
  );
  createEffect(on(playback.active, (isActive) => isActive || goOn(), { defer: true }));
  createEffect(
    on(
      () => cv.canvasState.recallNodeId,
      (recalled) => recalled === null && !isPhone() && goOn(),
      { defer: true },
    ),
  );
}
