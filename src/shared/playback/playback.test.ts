/*
 * Checks how map nodes and a turn's changes become steps, pages and spoken segments, and how a
 * running segment number maps back to a place among them. The script tests build steps from a
 * small fixed tree and mostly compare node ids. The position tests use handmade steps, so they
 * don't depend on how scripts are built. Helpers fill in defaults, and each case states only what
 * matters to it.
 */
import { describe, expect, it } from 'vitest';
import { serializeDeck } from '../deck.ts';
import type { MindmapNode } from '../records/mindmap.ts';
import {
  activeCueIndex,
  flattenSegments,
  globalSegmentIndex,
  locateSegment,
  revealedChartCount,
  turnSegmentRanges,
} from './position.ts';
import {
  buildNodePages,
  buildPlaybackSteps,
  nodePlaybackScript,
  type PlaybackRequest,
  type PlaybackScript,
  sessionPlaybackScript,
  turnPlaybackScript,
} from './script.ts';

/**
 * The order among siblings follows the id unless a test changes it. The cast hides fields that are
 * not set here.
 */
const node = (id: number, parent_id: number | null, change: Partial<MindmapNode> = {}) =>
  ({
    id,
    parent_id,
    title: `t${id}`,
    content: '',
    description: '',
    sort_order: id,
    ...change,
  }) as MindmapNode;

/** 1 ─ 2 ─ 5, 1 ─ 3 ─ 4. */
const nodes = new Map(
  [node(1, null), node(2, 1), node(3, 1), node(4, 3), node(5, 2)].map((each) => [String(each.id), each]),
);
/**
 * By default a turn has only a spoken reply: no changed nodes and no play list.
 */
const request = (change: Partial<PlaybackRequest>): PlaybackRequest => ({
  text: '回答。',
  changes: [],
  source: 'reply',
  script: null,
  ...change,
});
/**
 * A null in the result is the step that speaks the reply, which belongs to no node.
 */
const played = (script: PlaybackScript) => script.steps.map((step) => step.nodeId);
const changes = (...ids: number[]) => ids.map((nodeId) => ({ nodeId }));

describe('pages of a node', () => {
  const chart = { type: 'bar', labels: ['a', 'b', 'c'], series: [{ values: [1, 2, 3] }] };

  it('follow the slides that speak, with a cue for each step', () => {
    const description = serializeDeck([
      { title: '静', body: '```\ncode\n```' },
      {
        steps: [
          { say: '一。', light: 'x' },
          { say: '二。', chart, simulation: '<p>' },
          { say: '三。', chart },
        ],
      },
    ]);
    const pages = buildNodePages(node(1, null, { description }));
    expect(pages.map((page) => page.slideIndex)).toEqual([0, 1]);
    // The slide has no title, so the node's stands in. The third step repeats the chart of the
    // second, and its cue names none: the chart is announced once, with a total of 3 for its three
    // values.
    expect(pages[1]).toEqual({
      slideIndex: 1,
      title: 't1',
      segments: ['一。', '二。', '三。'],
      cues: [
        { from: 0, light: ['x'] },
        { from: 1, light: [], chart: { total: 3 }, simulation: true },
        { from: 2, light: [] },
      ],
    });
  });

  // The summary comes first, then the title, then a name made from the id.
  it.each([
    [{ content: '摘要' }, '摘要'],
    [{}, 't7'],
    [{ title: '' }, '节点 7'],
  ])('fall back to what the card shows: %j', (change, line) => {
    const [page] = buildNodePages(node(7, null, change));
    expect(page?.segments).toEqual([line]);
    // The same node has a page to show but no step to play: the fallback line is not read out
    // here.
    expect(nodePlaybackScript(node(7, null, change), 1).steps).toEqual([]);
  });
});

describe('the script of a turn', () => {
  // A play list outranks the changes: with node 3 listed and node 2 changed, only 3 is played. If
  // all listed or changed nodes are gone, nothing plays, not even the reply; the reply stands in
  // for slides only when nothing was changed.
  it.each<[string, Partial<PlaybackRequest>, (number | null)[]]>([
    [
      'a play list, in its order',
      { script: [{ nodeRef: 3 }, { nodeRef: 0, kind: 'say' }, { nodeRef: 2 }] },
      [3, 2],
    ],
    [
      'an answer before a play list',
      { source: 'reply_then_slides', script: [{ nodeRef: 3 }], changes: changes(2) },
      [null, 3],
    ],
    ['a play list whose nodes are gone: nothing', { script: [{ nodeRef: 99 }] }, []],
    ['reply first', { source: 'reply_then_slides', changes: changes(2) }, [null, 2]],
    ['reply last', { source: 'slides_then_reply', changes: changes(2) }, [2, null]],
    ['slides without changes: the reply', { source: 'slides' }, [null]],
    ['slides of deleted nodes: nothing', { source: 'slides', changes: changes(99) }, []],
    ['a reply of code only: nothing', { text: '```\nx\n```' }, []],
  ])('%s', (_, change, expected) => {
    expect(played(turnPlaybackScript(request(change), nodes))).toEqual(expected);
  });

  it('orders changed nodes as the map reads, unless the turn gave an order', () => {
    // Depth first the tree reads 1, 2, 5, 3, 4, so 5 comes before 4, and the repeated 4 is played
    // once.
    expect(played(buildPlaybackSteps(changes(4, 5, 4), nodes))).toEqual([5, 4]);
    // One `teachOrder` is enough to keep the map's order from applying.
    expect(played(buildPlaybackSteps([{ nodeId: 4 }, { nodeId: 5, teachOrder: 1 }], nodes))).toEqual([4, 5]);
    const [moved, updated] = [
      { nodeId: 4, type: 'move' },
      { nodeId: 5, type: 'update' },
    ];
    // A move gives way to an update, and below an update to a new node.
    expect(played(buildPlaybackSteps([moved, updated], nodes))).toEqual([5]);
    expect(played(buildPlaybackSteps([updated, { nodeId: 4, type: 'create' }], nodes))).toEqual([4]);
  });

  it('reads out the summary of a card without slides, also beside one with slides', () => {
    const lecture = node(2, 1, { description: serializeDeck([{ steps: [{ say: '讲。' }] }]) });
    // Later entries replace earlier ones with the same key, so nodes 1 and 2 get their texts while
    // the rest of the tree stays.
    const taught = new Map([...nodes, ['1', node(1, null, { content: '总的说来。' })], ['2', lecture]]);
    expect(flattenSegments(buildPlaybackSteps(changes(1, 2), taught).steps)).toEqual(['总的说来。', '讲。']);
  });
});

it('plays each node once in a session and makes a chapter of each turn', () => {
  const turns = [changes(2, 3), changes(3, 4)].map((each) => request({ source: 'slides', changes: each }));
  const { steps } = sessionPlaybackScript(turns, nodes);
  // Node 3 changes in both turns but stays with the first, so the second chapter holds only node 4
  // and starts at segment 2.
  expect(steps.map((step) => [step.nodeId, step.turn])).toEqual([
    [2, 1],
    [3, 1],
    [4, 2],
  ]);
  expect(turnSegmentRanges(steps)).toEqual([
    { start: 0, count: 2, turn: 1, title: '第 1 次讲解' },
    { start: 2, count: 1, turn: 2, title: '第 2 次讲解' },
  ]);
});

describe('positions', () => {
  const page = (...segments: string[]) => ({ slideIndex: 0, title: '', segments });
  const steps = [
    { nodeId: 1, title: '', pages: [page('a', 'b', 'c'), page('d', 'e', 'f', 'g')] },
    { nodeId: 2, title: 'x', pages: [page('h', 'i', 'j')] },
  ];

  it('translate both ways', () => {
    // The first step has 3 + 4 = 7 segments, so the third segment of the second step is 7 + 2 = 9,
    // the last of ten.
    expect(globalSegmentIndex(steps, 1, 0, 2)).toBe(9);
    flattenSegments(steps).forEach((_, index) => {
      const at = locateSegment(steps, index)!;
      expect(globalSegmentIndex(steps, at.step, at.page, at.segment)).toBe(index);
    });
    expect([locateSegment(steps, 10), locateSegment(steps, -1)]).toEqual([null, null]);
    expect(turnSegmentRanges(steps).map((chapter) => [chapter.start, chapter.title])).toEqual([
      [0, '本页'],
      [7, 'x'],
    ]);
  });

  it('find the cue in force', () => {
    const cues = [0, 2, 5].map((from) => ({ from, light: [] }));
    const cued = { ...page('a', 'b', 'c', 'd', 'e', 'f'), cues };
    // The last cue that starts at or before the segment holds: segment 4 is still under the cue
    // from 2. An index past the end keeps the last cue.
    expect([0, 1, 2, 4, 5, 9].map((i) => activeCueIndex(cued, i))).toEqual([0, 0, 1, 1, 2, 2]);
    expect(activeCueIndex(page('a'), 0)).toBe(-1);
  });

  it('let a chart grow during its own step', () => {
    const cues = [
      { from: 0, light: [] },
      { from: 1, light: [], chart: { total: 5 } },
      { from: 4, light: [] },
    ];
    const charted = { ...page('a', 'b', 'c', 'd', 'e'), cues };
    // The chart's step covers segments 1 to 3 and must show all 5 values by its last one. Later
    // cues leave it complete; -1 means that no chart has begun.
    expect([0, 1, 2, 3, 4].map((i) => revealedChartCount(charted, i))).toEqual([-1, 1, 3, 5, 5]);
    expect(revealedChartCount(page('a'), 0)).toBe(-1);
  });
});
