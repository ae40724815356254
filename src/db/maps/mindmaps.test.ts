import { expect, test } from 'vitest';
import type { NodeInput, NodePatch, ViewState } from '../../shared/records/mindmap.ts';
import { getDatabase } from '../index.ts';
import { useTemporaryDatabase } from '../temporaryDatabase.fixture.ts';
import {
  createEdge,
  createMindmap,
  createNode,
  deleteMindmap,
  getMindmap,
  getNode,
  listEdges,
  listMindmaps,
  listNodes,
  updateMindmap,
  updateNode,
} from './mindmaps.ts';

useTemporaryDatabase();

const node = (input: Partial<NodeInput> = {}) => createNode({ mindmap_id: 1, title: '点', ...input });

test('a new map has its defaults and whole-second times', () => {
  const map = createMindmap({ title: '量子' });
  expect(map).toMatchObject({
    title: '量子',
    description: '',
    visibility: 'private',
    layout_mode: 'hierarchical',
    view_state: '{"zoom":1,"panX":0,"panY":0}',
    version: 1,
    archived: 0,
  });
  expect(map.created_at).toMatch(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.000Z$/);
  expect(map.updated_at).toBe(map.created_at);
  expect(listMindmaps()).toEqual([map]);
});

test('the list has the beginning of a text of any length, and the map keeps all of it', () => {
  const title = '光'.repeat(20_000);
  const { id } = createMindmap({ title, description: title });
  updateMindmap({ id, view_state: { zoom: 1, panX: 0, panY: 0, note: title } as ViewState });
  const [listed] = listMindmaps();
  expect(listed!.view_state).toBe('{"zoom":1,"panX":0,"panY":0}');
  for (const text of [listed!.title, listed!.description]) {
    expect(text.length).toBeLessThan(20_000);
    expect(title.startsWith(text)).toBe(true);
  }
  expect(getMindmap(id)).toMatchObject({ title, description: title });
});

test('an update writes null but neither undefined nor fields that are not its own', () => {
  const map = createMindmap({ title: '量子', description: '旧' });
  const patch = {
    id: map.id,
    title: undefined,
    description: null,
    archived: 1,
    view_state: { zoom: 2, panX: 1, panY: 0 },
  };
  expect(updateMindmap(patch as never)).toMatchObject({
    title: '量子',
    description: '',
    archived: 0,
    view_state: '{"zoom":2,"panX":1,"panY":0}',
  });
  expect(updateMindmap({ id: 99, title: '无' })).toBeNull();

  const child = node({ parent_id: 5, collapsed: true, content: '留着' });
  const change = {
    id: child.id,
    parent_id: null,
    content: undefined,
    collapsed: 'x',
    mindmap_id: 7,
    no_cards: 1,
  };
  expect(updateNode(change as unknown as NodePatch)).toEqual({
    ...child,
    parent_id: null,
    updated_at: expect.any(String),
  });
  expect(() => updateNode({ id: 99, title: '无' })).toThrow('99');
});

test.each([
  ['# 甲\n\n正文', /^\{"__deck":1,"slides":\[\{"title":"甲"/],
  ['{"__deck" kaputt', /^\{"__deck" kaputt$/],
  ['  ', /^$/],
  [null, /^$/],
])('the description %j is stored as a deck', (description, stored) => {
  const created = node({ description });
  expect(created.description).toMatch(stored);
  expect(updateNode({ id: node().id, description }).description).toBe(created.description);
});

test('the question flag is stored but not handed out', () => {
  const asked = node({ from_question: true });
  expect(asked).not.toHaveProperty('from_question');
  expect(getDatabase().prepare('SELECT from_question FROM nodes WHERE id = ?').pluck().get(asked.id)).toBe(1);
});

test('nodes come in their order, equal ones as they were made', () => {
  const [a, b, c] = [node({ sort_order: 1 }), node({ sort_order: 0 }), node({ sort_order: 1 })];
  node({ mindmap_id: 2 });
  expect(listNodes(1)).toEqual([b, a, c]);
});

test('deleting a map leaves no node and no edge of it', () => {
  const map = createMindmap({ title: '甲' });
  const other = node({ mindmap_id: map.id + 1 });
  const root = node({ mindmap_id: map.id });
  createEdge({ mindmap_id: map.id, source_node_id: root.id, target_node_id: root.id });
  deleteMindmap(map.id);
  expect([getMindmap(map.id), listNodes(map.id), listEdges(map.id)]).toEqual([null, [], []]);
  expect(getNode(other.id)).toEqual(other);
});
