import { expect, it } from 'vitest';
import { createDesktopApi, type DesktopApi } from './desktopApi.ts';

it.each<[(api: DesktopApi) => unknown, channel: string, ...args: unknown[]]>([
  [(api) => api.kb.reorderDocuments(3, [9, 7]), 'kb:reorderDocuments', { kbId: 3, docIds: [9, 7] }],
  [(api) => api.learning.renameLesson(5, '光'), 'learning:renameLesson', { lessonId: 5, title: '光' }],
  [(api) => api.learning.getOrCreateCourse(3), 'learning:getOrCreateCourse', { kb_id: 3, name: undefined }],
  [(api) => api.review.remove([4]), 'review:delete', [4]],
  [(api) => api.recall.coachTurn(4, '光'), 'recall:coach:turn', 4, '光'],
  [(api) => api.goal.setSlots([3]), 'slots:set', [3]],
])('%s asks for what its channel wants', (call, ...expected) => {
  const asked: unknown[] = [];
  const api = createDesktopApi({
    invoke: async (channel, args) => asked.push(channel, ...args),
    subscribe: () => () => {},
    send() {},
  });
  call(api);
  expect(asked).toEqual(expected);
});
