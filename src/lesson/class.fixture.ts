/** For tests: a lesson of three steps, the second resting on the first, on a map of its own, whose tutor says what the test lets him say. */
import { type ModelRequest, textsOf } from '../../fakes/modelProvider.ts';
import { type Engine, startEngine } from '../ai/engine.fixture.ts';
import { addLesson, courseWithTexts } from '../course/course.fixture.ts';
import { lessonPlan, planStep } from '../course/plan/plan.fixture.ts';
import { getLesson, saveLessonPlan } from '../db/course/lessons.ts';
import { getSession } from '../db/sessions.ts';
import type { LearningSession, Lesson } from '../shared/records/learning.ts';
import type { ChatMessage } from '../shared/records/prompt.ts';
import { createSession } from './sessions.ts';

/** Who speaks through the model: the examiner makes the flashcards. */
type Speaker = 'tutor' | 'classmate' | 'learner' | 'examiner';

export interface Class {
  engine: Engine;
  lesson: Lesson;
  /** The root of the map. */
  rootId: number;
  session: () => LearningSession;
  /** What somebody answers, one after the other; the last answer stays. */
  answer: (speaker: Speaker, ...answers: unknown[]) => void;
  /** The texts of every request to somebody, without the rules and the schema. */
  asked: (speaker: Speaker) => ChatMessage[][];
  close: () => Promise<void>;
}

export async function openClass(): Promise<Class> {
  const engine = await startEngine();
  engine.provider('ok');
  const root = engine.node({ title: '光合作用', node_type: 'root' });
  const { courseId, segments } = courseWithTexts(['光反应', '暗反应']);
  const { id } = addLesson(courseId, [{ segment_id: segments[0]! }]);
  saveLessonPlan(id, lessonPlan([planStep(1), planStep(2, [1]), planStep(3)]));
  const { id: sessionId } = createSession(courseId, root.mindmap_id, id);
  const answers: Partial<Record<Speaker, unknown[]>> = {
    tutor: [{ action: 'explain', reply: '讲一段。' }],
    examiner: [{ flashcards: [] }],
  };
  engine.model.answer = (_, request) => {
    const list = answers[speakerOf(request)] ?? [];
    return list.length > 1 ? list.shift() : (list[0] ?? '');
  };
  return {
    engine,
    lesson: getLesson(id)!,
    rootId: root.id,
    session: () => getSession(sessionId)!,
    answer: (speaker, ...next) => {
      answers[speaker] = next;
    },
    asked: (speaker) =>
      engine.model.requests
        .filter((request) => speakerOf(request) === speaker)
        .map((request) => textsOf(request).slice(2)),
    close: engine.close,
  };
}

function speakerOf(request: ModelRequest): Speaker {
  const last = textsOf(request).at(-1)!.content;
  if (last.startsWith('【轮到你说话】')) return 'learner';
  if (last.startsWith('【老师刚讲完这段】')) return 'classmate';
  return last.startsWith('{') ? 'examiner' : 'tutor';
}
