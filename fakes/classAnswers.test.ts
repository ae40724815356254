import { afterEach, beforeEach, expect, test } from 'vitest';
import { type Engine, startEngine } from '../src/ai/engine.fixture.ts';
import { listCourseFlashcards } from '../src/db/cards/flashcards.ts';
import { listOutline } from '../src/db/maps/mindmaps.ts';
import { getSession } from '../src/db/sessions.ts';
import { listPreclass, startPreclass } from '../src/lesson/aiLearner.ts';
import { makeSessionCards } from '../src/lesson/classCards.ts';
import { buddyAsk } from '../src/lesson/classmate.ts';
import { sendMessage, startSession } from '../src/lesson/controller.ts';
import { renderMindmapOutline } from '../src/maps/outline.ts';
import { eventually } from '../src/shared/eventually.fixture.ts';
import { openSampleLesson } from './sampleLesson.fixture.ts';

let engine: Engine;
beforeEach(async () => {
  engine = await startEngine();
  engine.provider('ok');
});
afterEach(() => engine.close());

test('a lesson of the sample book can be taken from its first word to its last', async () => {
  const { mindmapId, sessionId: id } = openSampleLesson(engine);
  const first = await startSession(id);
  expect(first.reply!.action).toBe('preview_segment');
  const second = await sendMessage(id, { answer: '继续' });
  expect(second.reply!.playbill).toHaveLength(2);
  const [question] = await buddyAsk(id);
  const index = getSession(id)!.messages.findIndex(({ role }) => role === 'buddy');
  const relayed = { classmateQuestions: [question!.content], classmateIndices: [index] };
  const third = await sendMessage(id, { answer: '', ...relayed });
  expect(third.reply!.content).toMatch(/叶肉细胞里有几十个/);
  const fourth = await sendMessage(id, { answer: '继续' });
  expect(fourth.reply!.content).toMatch(/^接下来解决一个问题：色素吸收哪些光？/);

  startPreclass({ kb_id: 1, course_name: '课', session_id: id });
  await eventually(() => expect(listPreclass()[0]).toMatchObject({ state: 'done', message: null }));
  expect(renderMindmapOutline(listOutline(mindmapId)).replace(/#\d+ /g, '')).toBe(`\
- 光合作用
  - 叶绿体怎样捕获光能
    - 光合作用发生在哪里
      - 叶肉细胞里有几十个到上百个叶绿体
    - 色素吸收哪些光
      - 多数植物的叶片看上去是绿色的
      - 用棱镜把白光分成彩虹
    - 光能怎样交给电子
      - 反应中心失去电子以后带正电`);
});

test('a class leaves cards of what was taught in it, and none of its greeting', async () => {
  const { sessionId: id } = openSampleLesson(engine);
  const cardsAfter = async () => {
    await makeSessionCards(getSession(id)!);
    return listCourseFlashcards(1, [], 9).map(({ front }) => front);
  };
  await startSession(id);
  expect(await cardsAfter()).toEqual([]);
  await sendMessage(id, { answer: '继续' });
  expect(await cardsAfter()).toEqual(['光合作用的暗反应在叶绿体的哪个部分进行？']);
});
