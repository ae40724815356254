import { render } from 'solid-js/web';
import { expect, it, vi } from 'vitest';
import { addLesson, courseWithTexts } from '../../course/course.fixture.ts';
import { insertFlashcard, listCourseFlashcards } from '../../db/cards/flashcards.ts';
import { deleteBranches } from '../../db/maps/edits.ts';
import { appendMessages, getSession } from '../../db/sessions.ts';
import { recallMessages } from '../../lesson/recallMessages.ts';
import { createSession } from '../../lesson/sessions.ts';
import { applyNodeChangesWithUndo } from '../../maps/nodeChanges.ts';
import { eventually } from '../../shared/eventually.fixture.ts';
import { openTestMap } from '../workspace/scope.fixture.ts';
import { useLearningSession } from './learningSession.ts';
import { TakenBack } from './TakenBack.tsx';

it('tells where the turns that were taken back are left, and removes them there too', async () => {
  // There is no model for the classmate.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockResolvedValue();
  vi.spyOn(HTMLMediaElement.prototype, 'pause').mockReturnValue();
  const map = await openTestMap();
  const { scope, mindmap, keys } = map;
  const before = map.hostMap();
  const lesson = addLesson(courseWithTexts(['光反应']).courseId, []);
  const { id } = createSession(lesson.course_id, mindmap.id, lesson.id);
  const teach = (title: string, markerId: number) => {
    const applied = applyNodeChangesWithUndo(
      mindmap.id,
      [{ type: 'create', title, parentId: Number(keys.A) }],
      new Map(),
    );
    const asked = insertFlashcard({
      front: title,
      back: '',
      question_type: 'true_false',
      lesson_id: lesson.id,
    });
    const questions = [{ ...asked, card_id: asked.id }];
    appendMessages(id, [
      { role: 'assistant', content: title, nodeChanges: { markerId, ...applied } },
      { role: 'assistant', action: 'quiz', content: title, quiz: { questions } },
    ]);
    return applied.changes[0]!.nodeId;
  };
  const [, , elsewhere] = [teach('一', 1), teach('二', 2), teach('三', 3)];
  await scope.load();
  const learning = useLearningSession(scope);
  await learning.resumeSession(id, mindmap.id);
  const close = render(() => <TakenBack learning={learning} />, document.body);
  const text = () => document.querySelector('[role="status"]')?.textContent ?? '';

  recallMessages(id, null, 4);
  recallMessages(id, null, 0);
  await learning.readClass();
  await eventually(() => expect(text()).toBe('撤回的内容还留在导图的 3 张卡片和 3 张闪卡里。撤销关闭'));
  await scope.follow(deleteBranches(mindmap.id, [elsewhere!]));
  expect(text()).toBe('撤回的内容还留在导图的 2 张卡片和 3 张闪卡里。撤销关闭');
  document.querySelector('button')!.click();
  await eventually(() => expect(getSession(id)!.taken_back).toEqual([]));
  expect([map.hostMap(), listCourseFlashcards(lesson.course_id, [], 9)]).toEqual([before, []]);
  await learning.readClass();
  expect(text()).toBe('');
  close();
});
