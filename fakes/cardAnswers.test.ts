import { expect, test } from 'vitest';
import { validateCards } from '../src/cards/validateCards.ts';
import { QUESTIONS } from './questions.ts';
import { sampleAnswer } from './sampleAnswers.ts';

const text = QUESTIONS.flatMap(({ words }) => words).join('，');
const node = { id: 3, title: '光反应', content: '', text, path: [] };

test('every sample question can be answered, and filling the gaps leaves none', () => {
  const judge = (cards: object[]) =>
    sampleAnswer(JSON.stringify({ node, cards })) as { covered: string[]; missing: string[] };
  const { missing } = judge([]);
  expect(missing.length).toBeGreaterThan(2);
  const fill = (gaps: string[]) =>
    sampleAnswer(JSON.stringify({ node, existing_cards: [], gaps })) as {
      flashcards: Parameters<typeof validateCards>[0];
    };
  const all = fill(QUESTIONS.map(({ point }) => point)).flashcards;
  expect(validateCards(all, [node])).toMatchObject({ cards: { length: QUESTIONS.length }, unbound: 0 });
  expect(judge(fill(missing).flashcards as object[]).missing).toEqual([]);
});
