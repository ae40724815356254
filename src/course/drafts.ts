/** Keeps of a model's division what makes sound lessons. */
import type { ReplyTo } from '../ai/prompts/learning/learningSpec.ts';
import type { lessonDivide } from '../ai/prompts/learning/lessonPreparation.ts';
import { limits } from '../ai/prompts/limits.ts';
import type { LessonInput } from '../db/course/lessons.ts';
import { log } from '../shared/log.ts';
import { trimmedText } from '../shared/looseValues.ts';
import { SEGMENT_ROLES, type Segment, type SegmentRef } from '../shared/records/learning.ts';

export type LessonDraft = ReplyTo<typeof lessonDivide>['lessons'][number];

type WindowSegment = Pick<Segment, 'id' | 'title'>;

/** An answer that leaves out the first segment, or teaches one twice, gives a single lesson on that first segment. */
export function soundLessons(
  drafts: readonly LessonDraft[],
  window: readonly WindowSegment[],
): LessonInput[] {
  const first = window[0]!;
  const lessons = drafts.map((draft) => toLesson(draft, window)).filter((lesson) => lesson !== null);
  const fault = findFault(lessons, first.id);
  if (!fault) return lessons;
  if (drafts.length > 0) log.warn(`[LessonDivider] ${fault}，整批退回兜底划分`);
  const refs: SegmentRef[] = [{ segment_id: first.id, role: 'main', range_hint: '' }];
  return [{ title: first.title, goal: '', est_minutes: 0, segment_refs: refs }];
}

function toLesson(draft: LessonDraft, window: readonly WindowSegment[]): LessonInput | null {
  const title = trimmedText(draft.title);
  const segment_refs = draft.segments.flatMap(({ segment_id, role, range_hint }): SegmentRef[] => {
    const segment = window.find(({ id }) => id === segment_id);
    if (!segment) return [];
    const hint = trimmedText(range_hint);
    const known = SEGMENT_ROLES.find((each) => each === role) ?? 'main';
    // Without a hint nobody knows which part is meant.
    return [{ segment_id: segment.id, role: known === 'part' && !hint ? 'main' : known, range_hint: hint }];
  });
  if (title === '' || segment_refs.length === 0) return null;
  const est_minutes = clampEstMinutes(draft.est_minutes);
  return { title, goal: trimmedText(draft.goal), est_minutes, segment_refs };
}

function findFault(lessons: readonly LessonInput[], firstId: number): string | null {
  const taughtIn = new Map<number, number>();
  for (const [index, { segment_refs }] of lessons.entries()) {
    for (const { segment_id, role } of segment_refs) {
      if (role !== 'main') continue;
      const earlier = taughtIn.get(segment_id);
      if (earlier) return `片段 ${segment_id} 被第 ${earlier} 课和第 ${index + 1} 课同时当作主料`;
      taughtIn.set(segment_id, index + 1);
    }
  }
  const isTaught = lessons.some(({ segment_refs }) =>
    segment_refs.some(({ segment_id, role }) => segment_id === firstId && role !== 'context'),
  );
  return isTaught ? null : `划分结果没有覆盖窗口第一段 ${firstId}`;
}

/** 0 = no estimate that a study plan could use. */
function clampEstMinutes(value: unknown): number {
  const minutes = Math.round(Number(value));
  return minutes >= limits.LESSON_MIN_MINUTES && minutes <= limits.LESSON_MAX_MINUTES ? minutes : 0;
}
