import { beforeEach, describe, expect, test } from 'vitest';
import { addChild, editNode } from '../db/maps/edits.ts';
import { createMindmap, createNode, deleteMindmap, readMindmap } from '../db/maps/mindmaps.ts';
import { takeBack } from '../db/maps/takeBack.ts';
import { useTemporaryDatabase } from '../db/temporaryDatabase.fixture.ts';
import { appliedStep } from '../shared/appliedChanges.ts';
import { parseDeck, serializeDeck } from '../shared/deck.ts';
import { type KnownCards, writtenCards } from './knownCards.ts';
import { applyNodeChangesWithUndo } from './nodeChanges.ts';
import { readNodeProposals } from './nodeProposals.ts';

useTemporaryDatabase();

let mindmapId: number;
let ids: Record<'图' | 'A' | 'B' | 'C', number>;

/** 图 with A (B) and C. */
beforeEach(() => {
  mindmapId = createMindmap({ title: '图' }).id;
  const root = createNode({ mindmap_id: mindmapId, title: '图', node_type: 'root' }).id;
  const add = (parent: number, title: string) => addChild(parent, { title, content: '旧' }).nodes[0]!.id;
  const A = add(root, 'A');
  ids = { 图: root, A, B: add(A, 'B'), C: add(root, 'C') };
});

/** By a model that has read the whole map, or what is given. */
const applyAs = (shown: KnownCards, ...proposals: object[]) =>
  applyNodeChangesWithUndo(mindmapId, readNodeProposals(proposals, true), shown).changes;
const wholeMap = () => new Map(readMindmap(mindmapId)!.nodes.map((node) => [node.id, node]));
const apply = (...proposals: object[]) => applyAs(wholeMap(), ...proposals);

/** The map as indented titles, which shows only what can be reached from the root. */
function tree(parent: number | null = null, depth = 0): string[] {
  const { nodes } = readMindmap(mindmapId)!;
  return nodes
    .filter((node) => node.parent_id === parent)
    .flatMap((node) => [`${' '.repeat(depth)}${node.title}`, ...tree(node.id, depth + 1)]);
}

const START = ['图', ' A', '  B', ' C'];

test.each<[string, (map: typeof ids) => object[], string[]]>([
  [
    'parents come before what hangs below them, and a card of the batch wins over an older one of the same name',
    () => [
      { type: 'create', title: '细节', parent_title: 'c', teach_order: 2 },
      { type: 'create', title: 'C', parent_title: 'B', teach_order: 1 },
      { type: 'create', title: '最后', parent_id: '999' },
    ],
    ['图', ' A', '  B', '   C', '    细节', ' C', ' 最后'],
  ],
  [
    'a parent that was made in the batch takes in older cards',
    ({ A, C }) => [
      { op: 'create', title: '新', parent_id: C, parent_title: '', teach_order: 1 },
      { type: 'move', node_id: A, title: 'A', parent_title: '新', teach_order: 2 },
    ],
    ['图', ' C', '  新', '   A', '    B'],
  ],
  [
    'a card goes neither below its own child nor below itself',
    ({ A, B }) => [
      { type: 'move', node_id: A, parent_id: B },
      { type: 'move', node_id: A, parent_id: A },
    ],
    START,
  ],
  [
    'of two siblings that would go below each other, the first one goes',
    ({ A, C }) => [
      { type: 'move', node_id: A, parent_id: C },
      { type: 'move', node_id: C, parent_id: A },
    ],
    ['图', ' C', '  A', '   B'],
  ],
  ['the root stays where it is', ({ 图 }) => [{ type: 'move', node_id: 图, parent_id: 999 }], START],
  [
    'what names no card, or does nothing, is passed over',
    ({ B }) => [
      { type: 'update', node_id: 999, title: '无' },
      { type: 'update', node_id: String(B), title: '无' },
      { type: 'delete', node_id: B },
      { type: 'move', title: '无', parent_id: B },
      { type: 'create', title: ' ', parent_id: B, slides: [] },
      { type: 'update', node_id: B, title: 'B', content: '旧', description: '' },
    ],
    START,
  ],
])(
  '%s; taking the turn back leaves the map as it was, and so does making it again',
  (_, proposals, after) => {
    const before = readMindmap(mindmapId)!;
    const changes = apply(...proposals(ids));
    expect(tree()).toEqual(after);
    expect(readMindmap(mindmapId)!.mindmap.version - before.mindmap.version).toBe(changes.length > 0 ? 1 : 0);

    const undone = takeBack(appliedStep(mindmapId, JSON.parse(JSON.stringify(changes))));
    expect(tree()).toEqual(START);
    takeBack(undone);
    expect(tree()).toEqual(after);
  },
);

describe('an update', () => {
  const slides = [
    { title: '一', body: '正文', steps: [{ say: '甲', simulation: '<p>模拟</p>' }, { say: '乙' }] },
  ];
  const deckOf = (id: number) => readMindmap(mindmapId)!.nodes.find((node) => node.id === id)!.description;

  test('with blank fields leaves the lecture, and returned pages keep their simulations', () => {
    editNode({ id: ids.B, description: serializeDeck(slides) });
    const stored = deckOf(ids.B);
    apply({ type: 'update', node_id: ids.B, title: 'B 改', content: '', description: '', slides: [] });
    expect([tree()[2], deckOf(ids.B)]).toEqual(['  B 改', stored]);

    const returned = [
      { ...slides[0]!, steps: [{ say: '甲' }, { say: '乙' }] },
      { title: '二', body: '新' },
    ];
    apply({ type: 'update', node_id: ids.B, slides: returned });
    expect(parseDeck(deckOf(ids.B)).map(({ title, steps }) => [title, steps[0]!.simulation])).toEqual([
      ['一', { html: '<p>模拟</p>' }],
      ['二', undefined],
    ]);
  });

  test('that is taken back leaves what others have written since', () => {
    const changes = apply(
      { type: 'update', node_id: ids.B, title: '甲' },
      { type: 'update', node_id: ids.B, title: '乙' },
    );
    editNode({ id: ids.B, content: '后来写的' });
    takeBack(appliedStep(mindmapId, changes));
    expect(readMindmap(mindmapId)!.nodes.find((node) => node.id === ids.B)).toMatchObject({
      title: 'B',
      content: '后来写的',
    });
  });
});

describe('of a card that the model has not read', () => {
  const page = (title: string) => ({ title, body: title, steps: [{ say: `讲${title}。` }] });
  const rewrite = (id: number, more = {}) => [
    { type: 'update', node_id: id, title: '改', content: '改', slides: [page('新')], ...more },
    { type: 'move', node_id: id, parent_id: ids.图 },
  ];
  const card = (id: number) => {
    const node = readMindmap(mindmapId)!.nodes.find((each) => each.id === id)!;
    return [node.title, node.content, ...parseDeck(node.description).map(({ title }) => title)];
  };
  beforeEach(() => editNode({ id: ids.B, description: serializeDeck([page('一'), page('二')]) }));

  test('everything stays, and its new pages follow the old ones', () => {
    applyAs(new Map(), ...rewrite(ids.B, { title: '' }));
    expect([tree(), card(ids.B)]).toEqual([START, ['B', '旧', '一', '二', '新']]);
  });

  test.each([
    ['', () => {}, ['改', '改', '新']],
    [
      ', unless somebody has changed it since',
      () => void editNode({ id: ids.B, title: '新名', description: serializeDeck([page('三')]) }),
      ['新名', '改', '三', '新'],
    ],
  ])('one that it has read is written anew%s', (_, meanwhile, after) => {
    const read = wholeMap();
    meanwhile();
    applyAs(read, ...rewrite(ids.B));
    expect(card(ids.B)).toEqual(after);
    expect(tree().filter((line) => line.startsWith('  '))).toEqual([]);
  });

  test('the tutor knows the cards that he has made, as long as they are as he has left them', () => {
    const made = apply({ type: 'create', title: '新卡', parent_id: ids.C, slides: [page('一')] });
    const turns = [{ nodeChanges: { markerId: 1, changes: made } }];
    const { nodeId: id } = made[0]!;
    const changes = applyAs(writtenCards(turns), { type: 'update', node_id: id, slides: [page('二')] });
    expect(card(id)).toEqual(['新卡', '', '二']);

    turns.push({ nodeChanges: { markerId: 2, changes } });
    editNode({ id, description: serializeDeck([page('学习者写的')]) });
    const added = applyAs(writtenCards(turns), { type: 'update', node_id: id, slides: [page('三')] });
    expect(card(id)).toEqual(['新卡', '', '学习者写的', '三']);
    turns.push({ nodeChanges: { markerId: 3, changes: added } });
    applyAs(writtenCards(turns), { type: 'update', node_id: id, slides: [page('四')] });
    expect(card(id)).toEqual(['新卡', '', '学习者写的', '三', '四']);
  });
});

test('an empty map gets its root, a deleted one nothing', () => {
  const empty = createMindmap({ title: '空' }).id;
  const proposals = readNodeProposals([
    { type: 'create', title: '一' },
    { type: 'create', title: '二' },
  ]);
  expect(applyNodeChangesWithUndo(empty, proposals, new Map()).changes).toHaveLength(2);
  const [first, second] = readMindmap(empty)!.nodes;
  expect([first!.parent_id, second!.parent_id]).toEqual([null, first!.id]);
  deleteMindmap(empty);
  expect(applyNodeChangesWithUndo(empty, proposals, new Map()).changes).toEqual([]);
});
