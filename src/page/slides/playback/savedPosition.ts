/** Where a lecture was left, kept in the settings of the host. */
import type { SegmentPosition } from '../../../shared/playback/position.ts';
import type { PlaybackStep } from '../../../shared/playback/script.ts';
import { createQueue } from '../../../shared/queue.ts';

interface PlaybackScene extends SegmentPosition {
  /** Names the script, so that a position in an edited lecture counts only while its sentences are as many as before. */
  signature: string;
}

/** A position that overtakes the end of its lecture would bring it back. */
const saveInTurn = createQueue();

export function playbackSceneKey(mindmapId: number): string {
  return `playback_scene_${mindmapId}`;
}

export function sceneSignature(steps: readonly PlaybackStep[]): string {
  return steps
    .map(({ nodeId, pages }) => {
      const sentences = pages.reduce((sum, page) => sum + page.segments.length, 0);
      return `${nodeId ?? '-'}:${pages.map((page) => page.slideIndex)}:${sentences}`;
    })
    .join('>');
}

function parseScenePosition(stored: unknown): PlaybackScene | null {
  const { signature, step, page, segment } = (stored ?? {}) as Partial<PlaybackScene>;
  const isPlace = (value: unknown): value is number => Number.isInteger(value) && (value as number) >= 0;
  if (typeof signature !== 'string' || !signature) return null;
  return isPlace(step) && isPlace(page) && isPlace(segment) ? { signature, step, page, segment } : null;
}

/** The place in these steps, or null when the position belongs to others. */
export function resolveScenePosition(
  steps: readonly PlaybackStep[],
  { signature, ...at }: PlaybackScene,
): SegmentPosition | null {
  const exists = steps[at.step]?.pages[at.page]?.segments[at.segment];
  return exists && signature === sceneSignature(steps) ? at : null;
}

export async function readScene(key: string): Promise<PlaybackScene | null> {
  return parseScenePosition(await desktopAPI.settings.getSetting(key).catch(() => null));
}

/** Null when the lecture has run to its end. */
export function saveScene(key: string, scene: PlaybackScene | null): void {
  saveInTurn(() => desktopAPI.settings.setSetting(key, scene)).catch(() => {});
}
