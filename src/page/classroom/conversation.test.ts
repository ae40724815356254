/*
 * Enters a class on a test map and takes messages back through the page, while the stored class is
 * changed directly in between. The page has read the class before that change, so its first recall
 * starts from an outdated list. The steps build on one another: each index counts in what the step
 * before has left.
 */
import { expect, it, vi } from 'vitest';
import { addLesson, courseWithTexts } from '../../course/course.fixture.ts';
import { appendMessages, getSession } from '../../db/sessions.ts';
import { recallMessages } from '../../lesson/recallMessages.ts';
import { createSession } from '../../lesson/sessions.ts';
import type { SessionMessage } from '../../shared/records/learning.ts';
import { openTestMap } from '../workspace/scope.fixture.ts';
import { createConversation } from './conversation.ts';
import { useLearningSession } from './learningSession.ts';

it('takes back the message that was meant, with all after it, and no other one', async () => {
  // There is no model for the classmate.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockResolvedValue();
  vi.spyOn(HTMLMediaElement.prototype, 'pause').mockReturnValue();
  const { scope, mindmap } = await openTestMap();
  const { courseId } = courseWithTexts(['光反应']);
  const { id } = createSession(courseId, mindmap.id, addLesson(courseId, []).id);
  const exchange = (...[asked, answered]: [string, string]): SessionMessage[] => [
    { role: 'user', content: asked },
    { role: 'assistant', action: 'explain', content: answered },
  ];
  appendMessages(id, [...exchange('开始上课', '讲水'), ...exchange('为什么？', '因为光。')]);
  const said = () => getSession(id)!.messages.map(({ content }) => content);

  const learning = useLearningSession(scope);
  const { recall } = createConversation(scope, learning);
  await learning.resumeSession(id, mindmap.id);
  // Meanwhile, on another device.
  recallMessages(id, null, 2);
  appendMessages(id, exchange('水呢？', '被分解。'));
  // The page still holds 为什么？ at index 2, but the fresh reading finds 水呢？ there, so nothing is
  // removed.
  await recall(2);
  expect(said()).toEqual(['开始上课', '讲水', '水呢？', '被分解。']);
  await recall(3);
  expect(said()).toEqual(['开始上课', '讲水', '水呢？']);
  // The learner has never said the words that open a class.
  await recall(1);
  // Index 1 answers the opening words, so the removal starts at 0 and empties the class.
  expect(said()).toEqual([]);
});
