import { expect, test } from 'vitest';
import { validateCards } from '../src/cards/validateCards.ts';
import { QUESTIONS } from './questions.ts';
import { sampleAnswer } from './sampleAnswers.ts';

const text = QUESTIONS.slice(0, 4)
  .flatMap(({ words }) => words)
  .join('，');

test.each([
  ['a card of the sample map', { id: 3, title: '二氧化碳的固定', content: '', text: '' }],
  ['another card', { id: 3, title: '叶绿体', content: '', text }],
])('the gaps of %s can be filled', (_, node) => {
  const judge = (cards: object[]) =>
    sampleAnswer(JSON.stringify({ node, cards })) as { covered: string[]; missing: string[] };
  const { missing } = judge([]);
  expect(missing.length).toBeGreaterThan(1);
  const { flashcards } = sampleAnswer(JSON.stringify({ node, existing_cards: [], gaps: missing })) as {
    flashcards: Parameters<typeof validateCards>[0];
  };
  expect(validateCards(flashcards, [node])).toMatchObject({ cards: { length: missing.length }, unbound: 0 });
  expect(judge(flashcards as object[])).toMatchObject({ missing: [], score: 100 });
});
