import { expect, it } from 'vitest';
import { grade } from '../../cards/grade.ts';
import { saveCoverage } from '../../db/cards/coverage.ts';
import { insertFlashcard } from '../../db/cards/flashcards.ts';
import { createMindmap, createNode } from '../../db/maps/mindmaps.ts';
import { useTemporaryDatabase } from '../../db/temporaryDatabase.fixture.ts';
import type { InsightReadings, NodeInsight } from '../../shared/records/insight.ts';
import { exempt, list, summaries } from './insight.ts';
import { insightLevels } from './levels.ts';

const held: InsightReadings = {
  cards: 2,
  live_cards: 2,
  due: 0,
  fresh: 0,
  weakest: 0.95,
  no_cards: false,
  coverage: { missing: 0, stale: false },
  exam: { sittings: 0, mean: null },
};
const sat = (mean: number) => ({ exam: { sittings: 1, mean } });
const growing = { weakest: 0.7 };

it.each<[Partial<InsightReadings>, string]>([
  [{}, 'strong enough to_sit exam'],
  [{ coverage: null }, 'strong unchecked to_sit exam'],
  [{ coverage: { missing: 1, stale: false } }, 'strong gaps to_sit add_cards'],
  [{ coverage: { missing: 1, stale: true } }, 'strong stale to_sit exam'],
  [sat(7), 'strong enough passed nothing'],
  [sat(6.9), 'strong enough sitting_low nothing'],
  [growing, 'growing enough not_ready nothing'],
  [{ ...growing, coverage: null }, 'growing unchecked not_ready check_gaps'],
  [{ weakest: 0.69, due: 1 }, 'weak enough not_ready review'],
  [{ weakest: 0.95, fresh: 1, due: 1 }, 'unpracticed enough not_ready review'],
  [{ weakest: 0.5, fresh: 1 }, 'weak enough not_ready review'],
  [{ weakest: null, fresh: 2 }, 'unpracticed enough not_ready review'],
  [{ live_cards: 0, weakest: null }, 'muted enough not_ready nothing'],
  [{ cards: 0, live_cards: 0, weakest: null, coverage: null }, 'uncarded none not_ready add_cards'],
  [{ due: 1 }, 'growing enough not_ready review'],
  [{ no_cards: true }, 'strong exempt to_sit nothing'],
])('%j reads as %s', (readings, levels) => {
  const { mastery, card_level, exam_level, next } = insightLevels({ ...held, ...readings });
  expect([mastery, card_level, exam_level, next].join(' ')).toBe(levels);
});

useTemporaryDatabase();

it('sums a map up, and puts first what needs the learner first', async () => {
  const { id: mindmap_id } = createMindmap({ title: '光合作用' });
  const node = (title: string, more = {}) => createNode({ mindmap_id, title, ...more }).id;
  const cardOn = (node_id: number) =>
    insertFlashcard({ node_id, front: '问', back: '答', question_type: 'true_false', collected: 1 }).id;

  node('光合作用', { node_type: 'root', content: '根' });
  node('空', { content: ' \n' });
  const strong = node('光反应');
  grade(cardOn(strong), 4);
  const uncarded = node('暗反应', { description: '二氧化碳的固定' });
  const due = node('色素', { content: '四种' });
  for (let count = 0; count < 2; count++) cardOn(due);
  const exempted = node('历史', { content: '柳树' });
  exempt(exempted, true);
  saveCoverage({ node_id: due, score: 50, covered: ['甲'], missing: ['乙'], cards_at: 2, computed_at: 1 });

  const { title, nodes, summary } = list(mindmap_id);
  expect([title, ...nodes.map(({ node_id }: NodeInsight) => node_id)]).toEqual([
    '光合作用',
    uncarded,
    due,
    strong,
    exempted,
  ]);
  expect(nodes[1]).toMatchObject({ due: 2, fresh: 2, weakest: null, coverage: { missing: 1, stale: false } });
  expect(summary).toEqual({
    mindmap_id,
    nodes: 4,
    strong: 1,
    weak: 0,
    unpracticed: 1,
    uncarded: 1,
    card_gaps: 2,
    to_sit: 1,
    exam_low: 0,
    exempt: 1,
  });
  expect(await summaries()).toEqual([summary]);
  expect(exempt(999, true)).toBe(false);
});
