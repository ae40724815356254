import { createEffect } from 'solid-js';
import { keepDraft, readDraft } from '../ui/draft.ts';
import type { LeftPanel } from './scope.ts';
import type { Workspace } from './workspace.ts';

/** A recall begins at its card again. */
const KEPT: readonly (LeftPanel | null)[] = ['lesson', 'talk'];

/** Phones load pages again that were put away: the panel beside a map is open again as it was. */
export function keepPanel({ mindmapId, scope }: Workspace): void {
  const { leftPanel, openLeftPanel, playback } = scope;
  const name = `panel-beside/${mindmapId}`;
  const left = readDraft<LeftPanel>(name);
  if (leftPanel() === null && KEPT.includes(left)) openLeftPanel(left);
  createEffect(() => {
    // A lecture has only borrowed the room.
    if (!playback.active() || playback.paused()) keepDraft(name, leftPanel());
  });
}
