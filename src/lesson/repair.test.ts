/*
 * Stores tutor messages directly, some of them as raw JSON, and repairs them by their place in the
 * conversation. The model's recorded requests show whether a repair needed its help.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { appendMessages } from '../db/sessions.ts';
import { type Class, openClass } from './class.fixture.ts';
import { repairTurnMessage } from './repair.ts';

let lesson: Class;
beforeEach(async () => {
  lesson = await openClass();
});
afterEach(() => lesson.close());

const say = (content: string) =>
  appendMessages(lesson.session().id, [{ role: 'assistant', content, action: 'explain', step: 0 }]);
const repair = (index: number) => repairTurnMessage(lesson.session().id, index);

test('a stored reply in raw JSON becomes what the tutor meant, asked for only when it is broken', async () => {
  const slides = [{ title: '页', body: '正文', steps: [{ say: '水被分解。' }] }];
  const proposals = [{ type: 'create', title: '光反应', parent_id: lesson.rootId, slides }];
  const turn = { action: 'explain', reply: '看图。', node_proposals: proposals };
  say(JSON.stringify(turn));
  // The brace after 甲 closes the object too early, so this one needs the model.
  say('{"action":"explain","reply":"甲"},"reason":"乙"}');
  say('一句话。');
  const repaired = await repair(0);
  expect(repaired).toMatchObject({
    message: {
      content: '看图。\n\n**光反应**\n\n水被分解。',
      playbackSource: 'reply_then_slides',
      step: 0,
      nodeChanges: { changes: [{ title: '光反应' }] },
    },
    mindmapId: lesson.session().mindmap_id,
  });
  // The first message was valid JSON and was read without any request.
  expect(lesson.engine.model.requests).toEqual([]);

  lesson.answer('examiner', '{"action":"explain","reply":"甲","reason":"乙"}', '修不好');
  expect(await repair(1)).toMatchObject({ message: { content: '甲' } });
  // Compares the last character of each message: the first two are repaired, and the third is as
  // it was.
  expect(lesson.session().messages.map(({ content }) => content.at(-1))).toEqual(['。', '甲', '。']);

  say('{"reply":');
  // Place 2 holds plain words and place 9 nothing, so both are refused before the model is asked.
  // The remaining answer, 修不好, goes to place 3.
  expect(await Promise.all([repair(2), repair(3), repair(9)])).toEqual([
    { error: '这一条本来就是话，不用修' },
    { error: '这一句没能修好，再点一次「修复」' },
    { error: '这条不是老师说的话，点「撤回」可以删掉它' },
  ]);
});
