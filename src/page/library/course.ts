/** The course that is made from a knowledge base. */
import type { LessonSummary, ScheduleProgress } from '../../shared/records/learning.ts';
import { createHostData } from '../ui/hostData.ts';
import { usePoll } from '../ui/poll.ts';

const REFRESH_MS = 2500;

export function createCourseData(kbId: () => number) {
  const on = [desktopAPI.onScheduleChanged];
  const status = createHostData('course status', (id) => desktopAPI.learning.scheduleStatus(id), {
    of: kbId,
    on,
  });
  const lessons = createHostData('lessons', (id) => desktopAPI.learning.listLessons(id), {
    of: () => status()?.courseId,
    on,
  });
  const reload = () => Promise.all([status.reload(), lessons.reload()]);
  usePoll(REFRESH_MS, reload, () => status()?.running);

  return {
    status,
    /** The button for it is there. */
    canDivide: () => {
      const now = status();
      return now !== undefined && (now.running || isLeftToDivide(now));
    },
    async divide(): Promise<void> {
      const started = await desktopAPI.learning.divideCourse(kbId());
      status.change(() => started);
    },
    /** In teaching order; undefined while they are read. */
    lessonsOf(docId: number): LessonSummary[] | undefined {
      const all = status()?.courseId === null ? [] : lessons();
      return all?.filter(({ doc_ids }) => doc_ids.includes(docId));
    },
  };
}

export function describeCourse({
  running,
  lessons,
  ...status
}: Pick<ScheduleProgress, 'running' | 'lessons' | 'unslicedDocs' | 'undividedSegments'>): string {
  if (running) return `正在划课 · 已划出 ${lessons} 节`;
  if (lessons === 0) return '这门课的原文还没划成课';
  return isLeftToDivide(status) ? `已划出 ${lessons} 节 · 后面的原文还没划` : `${lessons} 节已划完`;
}

function isLeftToDivide({
  unslicedDocs,
  undividedSegments,
}: Pick<ScheduleProgress, 'unslicedDocs' | 'undividedSegments'>): boolean {
  return unslicedDocs > 0 || undividedSegments > 0;
}
