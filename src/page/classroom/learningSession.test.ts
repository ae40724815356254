/*
 * Enters a class while two requests to the host fail, changes the stored class during the outage,
 * and checks what the page shows and plays once it gets through. The class is empty on entry, so
 * an opening found later counts as unheard, unless the tutor has spoken again or the class has
 * ended.
 */
import { expect, it, vi } from 'vitest';
import { AWAY, BROKEN } from '../../bridge/line.ts';
import { addLesson, courseWithTexts } from '../../course/course.fixture.ts';
import { appendMessages, closeSession } from '../../db/sessions.ts';
import { createSession } from '../../lesson/sessions.ts';
import { eventually } from '../../shared/eventually.fixture.ts';
import type { SessionMessage } from '../../shared/records/learning.ts';
import { openTestMap } from '../workspace/scope.fixture.ts';
import { useLearningSession } from './learningSession.ts';

const OPENING: SessionMessage[] = [
  { role: 'user', content: '开始上课' },
  { role: 'assistant', action: 'preview_segment', content: '先看水。' },
];

it.each<[string, SessionMessage[], boolean, string[]]>([
  ['plays what the tutor has said meanwhile', OPENING, false, ['先看水。']],
  [
    'is silent where the class has gone on elsewhere',
    [...OPENING, { role: 'assistant', content: '水分解。' }],
    false,
    [],
  ],
  ['leaves a class ended that was ended elsewhere', OPENING, true, []],
])('stays in a class that opens while a phone is locked, and %s', async (_, said, isEnded, played) => {
  // There is no model: neither for the classmate, nor for a second opening.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockResolvedValue();
  vi.spyOn(HTMLMediaElement.prototype, 'pause').mockReturnValue();
  const { scope, mindmap, host } = await openTestMap();
  const { courseId } = courseWithTexts(['光反应']);
  const { id } = createSession(courseId, mindmap.id, addLesson(courseId, []).id);
  const learning = useLearningSession(scope);
  const request = vi.spyOn(scope.playback, 'request');

  // Each channel fails once: its entry is deleted on first use, so the next request on it passes.
  const cut = new Map([
    ['learning:startSession', BROKEN],
    ['learning:getSession', AWAY],
  ]);
  host.intercept((channel) => {
    const reason = cut.get(channel);
    cut.delete(channel);
    if (reason) throw new Error(reason);
  });
  // Not awaited yet, because entering cannot finish before the class is read again.
  const entered = learning.resumeSession(id, mindmap.id);
  // The failed reading sets this and is repeated only after 2000 ms; the changes below must be
  // stored within that gap.
  await eventually(async () => expect(learning.away()).toBe(true));
  expect(learning.learningState().session?.id).toBe(id);
  appendMessages(id, said);
  if (isEnded) closeSession(id);
  // The line may never have broken as a whole: nothing tells that it is back.
  await entered;
  expect(learning.opening()).toBe(false);
  expect(learning.learningState().session?.status).toBe(isEnded ? 'completed' : 'active');
  // The second argument of a request is the text to be spoken, so an empty list means that no
  // lecture was asked for.
  expect(request.mock.calls.map(([, text]) => text)).toEqual(played);
});
