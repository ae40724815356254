import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { textsOf } from '../../../fakes/modelProvider.ts';
import { type Engine, startEngine } from '../../ai/engine.fixture.ts';
import { addLesson, courseWithTexts } from '../../course/course.fixture.ts';
import { lessonPlan, planStep } from '../../course/plan/plan.fixture.ts';
import { createAgent } from '../../db/agents.ts';
import {
  deleteCasualSession,
  getCasualSession,
  insertCasualSession,
  updateCasualSession,
} from '../../db/casualSessions.ts';
import { saveLessonPlan } from '../../db/course/lessons.ts';
import { addChild, editNode } from '../../db/maps/edits.ts';
import { getNode, listNodes } from '../../db/maps/mindmaps.ts';
import { getTasks } from '../../db/tasks.ts';
import type { MindmapNode } from '../../shared/records/mindmap.ts';
import { finishSession } from './finishSession.ts';
import { sendTurn } from './sendTurn.ts';

let engine: Engine;
let root: MindmapNode;
let chat: number;

/** 光合作用 with 光反应. */
beforeEach(async () => {
  engine = await startEngine();
  engine.provider('ok');
  root = engine.node({ title: '光合作用', node_type: 'root' });
  addChild(root.id, { title: '光反应' });
  chat = insertCasualSession({ mindmap_id: root.mindmap_id, agent_id: null, lesson_id: null }).id;
});
afterEach(() => engine.close());

const session = () => getCasualSession(chat)!;
const answer = (...answers: unknown[]) => {
  engine.model.answer = () => {
    const next = answers.length > 1 ? answers.shift() : answers[0];
    return typeof next === 'function' ? next() : next;
  };
};
/** The texts of every request, without the rules and the schema. */
const asked = () => engine.model.requests.map((request) => textsOf(request).slice(2));
const card = (title: string, more = {}) => ({
  type: 'create',
  title,
  parent_id: root.id,
  slides: [{ title: '页', body: '正文', steps: [{ say: `讲${title}。` }] }],
  ...more,
});

describe('a turn', () => {
  test('goes out with the map as the chat began with it, and with what both have said', async () => {
    answer({ reply: '靠叶绿素。', session_title: ' 光 ' });
    const { reply } = await sendTurn(chat, '靠什么？');
    expect(session()).toMatchObject({
      title: '光',
      messages: [{ role: 'user', content: '靠什么？' }, reply],
    });
    addChild(root.id, { title: '暗反应' });
    await sendTurn(chat, '然后呢？');
    const [memory, ...said] = asked()[1]!;
    expect(memory!.content).toContain('共 2 个节点。你们历次会话里攒下来的东西登记在这儿）\n- #1 光合作用\n');
    expect(said).toEqual([
      { role: 'user', content: '[用户]\n靠什么？' },
      { role: 'assistant', content: '{"reply":"靠叶绿素。","session_title":"光"}' },
      { role: 'user', content: '[用户]\n然后呢？' },
    ]);
    expect(session().messages.filter(({ mindmapSnapshot }) => mindmapSnapshot)).toHaveLength(1);
    expect(getTasks()).toEqual([]);
  });

  test('speaks as the chosen companion, with the lesson at hand', async () => {
    const { courseId, segments } = courseWithTexts(['光反应']);
    const lesson = addLesson(courseId, [{ segment_id: segments[0]! }]);
    saveLessonPlan(lesson.id, lessonPlan([planStep(1)]));
    const agent = createAgent({ name: '小周', persona: '你是小周。', voice: '' });
    chat = insertCasualSession({ mindmap_id: root.mindmap_id, agent_id: agent.id, lesson_id: lesson.id }).id;
    answer({ reply: '好。' });
    await sendTurn(chat, '聊这课');
    expect(engine.model.requests[0]!.body.messages[0]!.content).toMatch(/^你是小周。/);
    expect(asked()[0]!.map(({ content }) => content.split(/[（\n]/)[0])).toEqual([
      '【历次会话形成的记忆】',
      '【这节课的教案】',
      '【这节课的教材】',
      '[用户]',
    ]);
  });

  test('may be answered in plain words, and a broken answer is mended', async () => {
    answer('就是光合作用。', '{"reply": "断了', { reply: '断了一次。' });
    expect((await sendTurn(chat, '问')).reply).toMatchObject({ content: '就是光合作用。' });
    expect((await sendTurn(chat, '问')).reply).toMatchObject({ content: '断了一次。' });
  });

  test.each([[''], [{ session_title: '空' }]])('fails on %j and keeps nothing', async (reply) => {
    answer(reply);
    await expect(sendTurn(chat, '问')).rejects.toThrow('随聊这一回合模型交回来的是空结果');
    expect(session().messages).toEqual([]);
  });

  test('two at once are both kept, and one of a chat that is gone fails', async () => {
    answer({ reply: '答' });
    await Promise.all([sendTurn(chat, '甲'), sendTurn(chat, '乙')]);
    expect(session().messages.map(({ content }) => content)).toEqual(
      expect.arrayContaining(['甲', '答', '乙', '答']),
    );
    answer(() => {
      deleteCasualSession(chat);
      return { reply: '答' };
    });
    await expect(sendTurn(chat, '丙')).rejects.toThrow(`随聊会话 #${chat} 已经不在了`);
  });
});

describe('filing', () => {
  beforeEach(async () => {
    answer({ reply: '靠叶绿素。' });
    await sendTurn(chat, '靠什么？');
  });

  test('hands over what was said since the last time, as it was said', async () => {
    answer({ node_proposals: [card('叶绿素')] });
    const { appliedNodeChanges, pendingMessages, session: filed } = await finishSession(chat);
    expect(appliedNodeChanges).toMatchObject([{ type: 'create', title: '叶绿素' }]);
    expect([pendingMessages, filed.status, filed.wrapup_count]).toEqual([2, 'closed', 2]);
    expect(asked().at(-1)!.slice(1)).toEqual([
      { role: 'user', content: '[用户]\n靠什么？' },
      { role: 'assistant', content: '靠叶绿素。' },
      { role: 'user', content: expect.stringContaining('【整理这一段】') },
    ]);
    expect(await finishSession(chat)).toMatchObject({ appliedNodeChanges: [], pendingMessages: 0 });

    answer({ reply: '在类囊体膜上。' });
    expect((await sendTurn(chat, '在哪里？')).session.status).toBe('active');
    answer({ node_proposals: [] });
    expect(await finishSession(chat)).toMatchObject({ pendingMessages: 2, session: { status: 'closed' } });
  });

  test('keeps what others have written and said meanwhile', async () => {
    const { id } = listNodes(root.mindmap_id)[1]!;
    answer({ load_nodes: [id] }, () => {
      editNode({ id, title: '光反应阶段' });
      const { messages } = session();
      updateCasualSession(chat, { messages: [...messages, ...messages] });
      return { node_proposals: [{ type: 'update', node_id: id, title: '光反应', content: '在类囊体膜上' }] };
    });
    const [first, second] = await Promise.all([finishSession(chat), finishSession(chat)]);
    expect(getNode(id)).toMatchObject({ title: '光反应阶段', content: '在类囊体膜上' });
    expect(first.session).toMatchObject({ status: 'active', wrapup_count: 2 });
    expect(second).toBe(first);
  });

  test('reads cards three times at most, and gives back twice what hangs nowhere', async () => {
    const more = ['甲', '乙', '丙', '丁'].map((title) => addChild(root.id, { title }).nodes[0]!.id);
    const [甲, 乙, 丙, 丁] = more;
    const lost = { node_proposals: [card('叶绿素', { parent_id: 999 })] };
    answer(
      { load_nodes: [甲] },
      { load_nodes: [甲, '乙'] },
      lost,
      { ...lost, load_nodes: [丙] },
      {
        ...lost,
        load_nodes: [丁],
      },
    );
    const { appliedNodeChanges } = await finishSession(chat);
    expect(getNode(appliedNodeChanges[0]!.nodeId)!.parent_id).toBe(root.id);
    const requests = asked().slice(1);
    expect(requests).toHaveLength(6);
    const details = requests.at(-1)!.find(({ content }) => content.startsWith('【节点详细信息】'))!.content;
    expect(details.match(/^【#\d+/gm)).toEqual([甲, 乙, 丙].map((id) => `【#${id}`));
    expect(requests.at(-1)!.at(-1)!.content).toMatch(/^【上一轮 node_proposals 的层级问题】/);
  });

  test.each([
    ['我先看看这些内容。', '整理交回的结构没修好，这段内容没能记到图上'],
    ['', '整理这一趟模型交回来的是空结果'],
    [{ load_nodes: ['没有这张'] }, '这几处没能落到图上，再按一次「整理进导图」重试'],
    [{ load_nodes: [], proposals: [] }, '这几处没能落到图上，再按一次「整理进导图」重试'],
    [
      { node_proposals: [{ type: 'add', title: '叶绿素' }] },
      '这几处没能落到图上，再按一次「整理进导图」重试',
    ],
    [
      { node_proposals: [{ type: 'update', node_id: 999, title: '无' }] },
      '这几处没能落到图上，再按一次「整理进导图」重试',
    ],
  ])('%j files nothing, and the chat can be filed again', async (reply, message) => {
    answer(reply);
    await expect(finishSession(chat)).rejects.toThrow(message);
    expect(session()).toMatchObject({ status: 'active', wrapup_count: 0 });
  });
});
