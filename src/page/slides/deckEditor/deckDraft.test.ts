import { createRoot, createSignal } from 'solid-js';
import { expect, it } from 'vitest';
import { parseDeck, serializeDeck } from '../../../shared/deck.ts';
import { createDeckDraft } from './deckDraft.ts';

const STEPPED = {
  title: '一',
  body: '甲',
  steps: [
    { say: '先看甲。', light: ['甲'] },
    { say: '再看乙。', light: [], simulation: '<p>乙</p>' },
  ],
};
const DECK = serializeDeck([STEPPED, { title: '二' }, { title: '三' }]);

function openDraft(description: string) {
  const [text, setText] = createSignal(description);
  return { draft: createRoot(() => createDeckDraft(text)), setText };
}
type Draft = ReturnType<typeof openDraft>['draft'];
const titles = (draft: Draft) => draft.pages().map((page) => page.slide.title);

it('shows an answer that arrives meanwhile, but never over something written', () => {
  const { draft, setText } = openDraft('');
  setText(DECK);
  expect(titles(draft)).toEqual(['一', '二', '三']);
  draft.writeText(draft.current()!.id, { title: '我的' });
  setText('');
  expect(titles(draft)).toEqual(['我的', '二', '三']);
});

it('gives the steps of a page back when its narration is what it was', () => {
  const { draft } = openDraft(DECK);
  const { id, slide } = draft.current()!;
  draft.writeNarration(id, `${slide.narration}啊`);
  expect(draft.current()!.slide.steps).toMatchObject([{ say: `${slide.narration}啊`, light: [] }]);
  draft.writeText(id, { title: '新标题' });
  draft.writeNarration(id, slide.narration);
  expect(draft.current()!.slide).toEqual({ ...slide, title: '新标题' });
});

it.each([
  ['先看甲，再看乙。', '先看甲，再看乙。'],
  [' ', '甲'],
])('keeps what the steps of a page showed when its narration is changed to "%s"', (narration, say) => {
  const chart = {
    type: 'bar',
    title: '',
    labels: ['甲'],
    series: [{ name: '', values: [1] }],
    xTitle: '',
    yTitle: '',
  };
  const [first, second] = STEPPED.steps;
  const steps = [first, { ...second, chart, fromNewerVersion: 1 }, { ...first, simulation: '<p>丙</p>' }];
  const { draft } = openDraft(serializeDeck([{ ...STEPPED, steps }]));
  draft.writeNarration(draft.current()!.id, narration);
  expect(JSON.parse(draft.description()!).slides[0].steps).toEqual([
    { say, light: [], chart, simulation: '<p>乙</p>', fromNewerVersion: 1 },
  ]);
  draft.writeNarration(draft.current()!.id, '');
  draft.writeText(draft.current()!.id, { body: '丁' });
  expect(parseDeck(draft.description())).toMatchObject([{ body: '丁', narration: '丁' }]);
});

it('lets a page without a narration of its own say what is corrected in its body', () => {
  const { draft } = openDraft('光是一种波浪');
  draft.writeText(draft.current()!.id, { body: '光是一种波' });
  expect(draft.current()!.slide.narration).toBe('光是一种波');
  draft.writeNarration(draft.current()!.id, '听我说。');
  draft.writeText(draft.current()!.id, { body: '光' });
  expect(parseDeck(draft.description())).toMatchObject([{ body: '光', narration: '听我说。' }]);
});

it('moves the page with its selection, and deletes it at the second press only', () => {
  const { draft } = openDraft(DECK);
  draft.move(1);
  draft.move(1);
  expect([titles(draft), draft.selected()]).toEqual([['二', '三', '一'], 2]);
  draft.remove();
  draft.select(0);
  draft.select(2);
  draft.remove();
  expect(titles(draft)).toHaveLength(3);
  draft.remove();
  expect([titles(draft), draft.selected()]).toEqual([['二', '三'], 1]);
});

it('leaves a deck that it could not read alone until there is a page to take its place', () => {
  const { draft } = openDraft('{"__deck":2,"slides":[]}');
  expect(draft.description()).toBeUndefined();
  draft.add();
  expect(draft.description()).toBeUndefined();
  draft.writeText(draft.current()!.id, { body: '新的' });
  expect(parseDeck(draft.description())).toMatchObject([{ body: '新的' }]);
});

it('stores the empty text when every page was deleted', () => {
  const { draft } = openDraft(serializeDeck([{ title: '一' }]));
  draft.remove();
  draft.remove();
  expect(draft.description()).toBe('');
});
