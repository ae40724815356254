/** Which of the classes that were held is the one to go on with. */
import type { SessionHistoryEntry } from '../../shared/records/learning.ts';

type Classes = readonly SessionHistoryEntry[];

/** Those of the learner himself, the last one first. */
function ownClasses(classes: Classes): SessionHistoryEntry[] {
  return classes
    .filter(({ attended_at }) => attended_at !== null)
    .toSorted((a, b) => b.attended_at!.localeCompare(a.attended_at!));
}

/** The class on a lesson that nobody has ended: his own, if he has one, and the one beside this map, if there are several. */
export function openClassOn(
  classes: Classes,
  lessonId: number | null,
  mindmapId: number,
): SessionHistoryEntry | undefined {
  const open = classes.filter(
    ({ lesson_id, completed_at }) => lesson_id === lessonId && completed_at === null,
  );
  const own = ownClasses(open);
  const among = own.length > 0 ? own : open;
  return among.find(({ mindmap_id }) => mindmap_id === mindmapId) ?? among[0];
}

/** The maps on which a course was taught, the one that the learner has used last first. */
export function taughtMaps(classes: Classes): number[] {
  return [...ownClasses(classes), ...classes].flatMap(({ mindmap_id }) => mindmap_id ?? []);
}
