/** For tests: a lesson of three steps on a map of its own, and a tutor who says what the test lets him say. */
import type { ModelRequest } from '../../fakes/modelProvider.ts';
import { type Engine, startEngine } from '../ai/engine.fixture.ts';
import { addLesson, courseWithTexts } from '../course/course.fixture.ts';
import { lessonPlan, planStep } from '../course/plan/plan.fixture.ts';
import { getLesson, saveLessonPlan } from '../db/course/lessons.ts';
import { getSession } from '../db/sessions.ts';
import type { LearningSession, Lesson } from '../shared/records/learning.ts';
import type { ChatMessage } from '../shared/records/prompt.ts';
import { createSession } from './sessions.ts';

type Answer = unknown | ((messages: ChatMessage[]) => unknown);

export interface Class {
  engine: Engine;
  lesson: Lesson;
  /** The root of the map. */
  rootId: number;
  session: () => LearningSession;
  /** What the tutor answers, one after the other; the last answer stays. */
  tutor: (...answers: Answer[]) => void;
  /** The messages of every request to the tutor, without the rules and the schema. */
  asked: () => ChatMessage[][];
  close: () => Promise<void>;
}

export async function openClass(): Promise<Class> {
  const engine = await startEngine();
  engine.provider('ok');
  const root = engine.node({ title: '光合作用', node_type: 'root' });
  const { courseId, segments } = courseWithTexts(['光反应', '暗反应']);
  const { id } = addLesson(courseId, [{ segment_id: segments[0]! }]);
  saveLessonPlan(id, lessonPlan([planStep(1), planStep(2, [1]), planStep(3, [1])]));
  const { id: sessionId } = createSession(courseId, root.mindmap_id, id);
  let answers: Answer[] = [{ action: 'explain', reply: '讲一段。' }];
  engine.model.answer = (_, request) => {
    if (!isForTutor(request)) return null;
    const answer = answers.length > 1 ? answers.shift() : answers[0];
    return typeof answer === 'function' ? answer(request.body.messages) : answer;
  };
  return {
    engine,
    lesson: getLesson(id)!,
    rootId: root.id,
    session: () => getSession(sessionId)!,
    tutor: (...next) => {
      answers = next;
    },
    asked: () =>
      engine.model.requests.filter(isForTutor).map(({ body }) => (body.messages as ChatMessage[]).slice(2)),
    close: engine.close,
  };
}

const isForTutor = ({ body }: ModelRequest) =>
  body.messages.some(({ role, content }) => role === 'system' && content.startsWith('【课程纵览】'));
