import { createEffect } from 'solid-js';
import { keepDraft, readDraft } from '../ui/draft.ts';
import type { LearningController } from './learningSession.ts';

/** Phones load pages again that were put away: the class that was open beside a map is there again, unless it has ended. */
export function comeBack(mindmapId: number, { learningState, opening, enter }: LearningController): void {
  const name = `class-beside/${mindmapId}`;
  const left = readDraft<number>(name);
  const find = async () => {
    const held = await desktopAPI.learning.getSession(left!);
    return held?.status === 'active' && held.mindmap_id === mindmapId ? held : null;
  };
  if (left !== null && !opening() && !learningState().session) {
    enter(find).catch((error) => console.warn('The class that was open here is over:', error));
  }
  createEffect(() => {
    const id = learningState().session?.id;
    // Until a class is found it isn't known whether there is one.
    if (id !== undefined || !opening()) keepDraft(name, id ?? null);
  });
}
