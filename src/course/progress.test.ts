import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { saveLessonPlan } from '../db/course/lessons.ts';
import { logStudiedLesson, reopenStudiedLesson } from '../db/practice/studyLog.ts';
import { closeSession, insertSession, markAttended, reopenSession, updateSession } from '../db/sessions.ts';
import { useTemporaryDatabase } from '../db/temporaryDatabase.fixture.ts';
import { addLesson, courseWithTexts } from './course.fixture.ts';
import { lessonPlan, planStep } from './plan/plan.fixture.ts';
import { courseProgress } from './progress.ts';

useTemporaryDatabase();
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-10T09:00') }));
afterEach(() => void vi.useRealTimers());

/** Two documents: lessons 1 to 4 come from the first one, and 5 to 7 from the second. */
function course() {
  const { courseId, segments } = courseWithTexts(['光反应'], ['糖']);
  const ids = [1, 2, 3, 4, 5, 6, 7].map((n) => {
    const { id } = addLesson(courseId, [{ segment_id: segments[n < 5 ? 0 : 1]! }]);
    saveLessonPlan(id, lessonPlan([planStep(1), planStep(2), planStep(3)]));
    return id;
  });
  return { courseId, ids };
}

interface Visit {
  lesson: number;
  by?: 'nobody' | 'AI';
  /** How many of its three steps were taught. */
  steps?: number;
  outcome?: 'left' | 'ended' | 'taken up again' | 'ended again';
}

function attend(courseId: number, lessonId: number, { by, steps = 3, outcome = 'ended' }: Visit): void {
  vi.setSystemTime(Date.now() + 3_600_000);
  const place = { current_segment_id: null, mindmap_id: null, agent_id: null };
  const { id } = insertSession({ course_id: courseId, current_lesson_id: lessonId, ...place });
  updateSession(id, { current_step_index: steps });
  if (!by) markAttended(id);
  const end = () => {
    closeSession(id, !by);
    if (!by) logStudiedLesson(courseId, lessonId, '2026-03-10');
  };
  if (outcome === 'left') return;
  end();
  if (outcome === 'ended') return;
  reopenSession(id);
  reopenStudiedLesson(lessonId);
  if (outcome === 'ended again') end();
}

test.each<[string, Visit[], { taken?: number[]; ahead: number[] }]>([
  ['begins at the beginning', [], { ahead: [1, 2, 3, 4, 5, 6, 7] }],
  ['goes on after the lesson that was ended', [{ lesson: 1 }], { taken: [1], ahead: [2, 3, 4, 5, 6, 7] }],
  [
    'goes on with the one that was left in the middle',
    [{ lesson: 1 }, { lesson: 2, steps: 1, outcome: 'left' }],
    { taken: [1], ahead: [2, 3, 4, 5, 6, 7] },
  ],
  [
    'does not count what an AI has attended, or nobody',
    [{ lesson: 1 }, { lesson: 4, by: 'AI' }, { lesson: 3, by: 'nobody', steps: 0, outcome: 'left' }],
    { taken: [1], ahead: [2, 3, 4, 5, 6, 7] },
  ],
  ['leaves out what the learner has left out', [{ lesson: 3 }], { taken: [3], ahead: [4, 5, 6, 7] }],
  [
    'leads back to what he has come back for',
    [{ lesson: 3 }, { lesson: 2, steps: 1, outcome: 'left' }],
    { taken: [3], ahead: [2, 4, 5, 6, 7] },
  ],
  [
    'but not the documents before, which come at the end',
    [{ lesson: 5 }],
    { taken: [5], ahead: [6, 7, 1, 2, 3, 4] },
  ],
  [
    'has a lesson again that was ended too early, and taken up again',
    [{ lesson: 1, steps: 1, outcome: 'taken up again' }, { lesson: 2 }],
    { taken: [2], ahead: [1, 3, 4, 5, 6, 7] },
  ],
  [
    'until it has ended',
    [{ lesson: 1, steps: 1, outcome: 'ended again' }, { lesson: 2 }],
    { taken: [1, 2], ahead: [3, 4, 5, 6, 7] },
  ],
  [
    'has no lesson again that was taught to its end',
    [{ lesson: 2 }, { lesson: 1, outcome: 'taken up again' }],
    { taken: [1, 2], ahead: [3, 4, 5, 6, 7] },
  ],
])('%s', (_, visits, { taken = [], ahead }) => {
  const { courseId, ids } = course();
  for (const visit of visits) attend(courseId, ids[visit.lesson - 1]!, visit);
  const progress = courseProgress(courseId);
  const numbers = (lessons: Iterable<number>) => Array.from(lessons, (id) => ids.indexOf(id) + 1);
  expect({ taken: numbers(progress.taken).sort(), ahead: numbers(progress.ahead) }).toEqual({ taken, ahead });
});
