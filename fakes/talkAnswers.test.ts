import { afterEach, beforeEach, expect, test } from 'vitest';
import { type Engine, startEngine } from '../src/ai/engine.fixture.ts';
import { insertCasualSession } from '../src/db/casualSessions.ts';
import { insertBelow } from '../src/db/maps/edits.ts';
import { listOutline } from '../src/db/maps/mindmaps.ts';
import { getTasks } from '../src/db/tasks.ts';
import { finishSession } from '../src/maps/chat/finishSession.ts';
import { sendTurn } from '../src/maps/chat/sendTurn.ts';
import { renderMindmapOutline } from '../src/maps/outline.ts';
import { startRecap } from '../src/maps/recap/recap.ts';
import { eventually } from '../src/shared/eventually.fixture.ts';
import type { MindmapNode } from '../src/shared/records/mindmap.ts';

let engine: Engine;
let root: MindmapNode;
beforeEach(async () => {
  engine = await startEngine();
  engine.provider('ok');
  root = engine.node({ title: '光合作用', node_type: 'root' });
});
afterEach(() => engine.close());

const outline = () => renderMindmapOutline(listOutline(root.mindmap_id)).replace(/#\d+ /g, '');

test('what was talked about comes onto the map, once', async () => {
  insertBelow(root.id, [{ title: '光反应' }, { title: '暗反应' }]);
  const { id } = insertCasualSession({ mindmap_id: root.mindmap_id, agent_id: null, lesson_id: null });
  const { reply, session } = await sendTurn(id, '暗反应不用光，为什么夜里会停？');
  expect(reply.content).toMatch(/^\*\*暗反应不用光，夜里却会停\*\*/);
  expect(session.title).toBe('暗反应不用光，夜里却会停');
  await finishSession(id);
  await sendTurn(id, '暗反应不用光，为什么夜里会停？');
  expect((await finishSession(id)).appliedNodeChanges).toEqual([]);
  expect(outline()).toBe('- 光合作用\n  - 光反应\n  - 暗反应\n    - 暗反应不用光，夜里却会停');
});

test('a messy map comes into order', async () => {
  const titles = ['光反应', '光反应的场所', ...Array.from('甲乙丙丁戊己庚')];
  insertBelow(
    root.id,
    titles.map((title) => ({ title })),
  );
  startRecap(root.mindmap_id);
  await eventually(() => expect(getTasks()[0]!.status).toBe('completed'));
  expect(outline()).toBe(
    '- 光合作用\n  - 光反应等\n    - 光反应\n      - 光反应的场所\n    - 甲\n    - 乙\n    - 丙\n    - 丁\n    - 戊\n    - 己\n  - 庚',
  );
});
