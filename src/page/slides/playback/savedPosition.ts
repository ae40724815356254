/** Where a lecture was left, kept in the settings of the host. */
import type { SegmentPosition } from '../../../shared/playback/position.ts';
import type { PlaybackStep } from '../../../shared/playback/script.ts';
import { createQueue } from '../../../shared/queue.ts';
import type { LecturePlace } from '../../../shared/records/settings.ts';
import { readSetting, saveSetting } from '../../ui/pageSettings.ts';

/** A position that overtakes the end of its lecture would bring it back. */
const saveInTurn = createQueue();

export const playbackSceneKey = (mindmapId: number) => `playback_scene_${mindmapId}` as const;

export type SceneKey = ReturnType<typeof playbackSceneKey>;

export function sceneSignature(steps: readonly PlaybackStep[]): string {
  return steps
    .map(({ nodeId, pages }) => {
      const sentences = pages.reduce((sum, page) => sum + page.segments.length, 0);
      return `${nodeId ?? '-'}:${pages.map((page) => page.slideIndex)}:${sentences}`;
    })
    .join('>');
}

function parseScenePosition(stored: unknown): LecturePlace | null {
  const { signature, step, page, segment } = (stored ?? {}) as Partial<LecturePlace>;
  const isPlace = (value: unknown): value is number => Number.isInteger(value) && (value as number) >= 0;
  if (typeof signature !== 'string' || !signature) return null;
  return isPlace(step) && isPlace(page) && isPlace(segment) ? { signature, step, page, segment } : null;
}

/** The place in these steps, or null when the position belongs to others. */
export function resolveScenePosition(
  steps: readonly PlaybackStep[],
  { signature, ...at }: LecturePlace,
): SegmentPosition | null {
  const exists = steps[at.step]?.pages[at.page]?.segments[at.segment];
  return exists && signature === sceneSignature(steps) ? at : null;
}

export async function readScene(key: SceneKey): Promise<LecturePlace | null> {
  return parseScenePosition(await readSetting(key).catch(() => null));
}

/** Null when the lecture has run to its end. */
export function saveScene(key: SceneKey, scene: LecturePlace | null): void {
  saveInTurn(() => saveSetting(key, scene)).catch(() => {});
}
