import { createRoot, createSignal } from 'solid-js';
import { afterEach, expect, it } from 'vitest';
import { serializeDeck } from '../../../shared/deck.ts';
import { createCardDraft } from './cardDraft.ts';

const DECK = serializeDeck([{ title: '一', body: '旧' }]);
const CARD = { id: 7, title: '光', content: '', description: DECK };

/** As after each loading of the page: what was open before is not closed. */
function open(card = CARD) {
  const [shown, setShown] = createSignal(card);
  const { draft, close } = createRoot((close) => ({ draft: createCardDraft(shown), close }));
  return {
    draft,
    close,
    writeElsewhere: (texts: Partial<typeof CARD>) => setShown({ ...shown(), ...texts }),
  };
}
const writeBody = ({ deck }: ReturnType<typeof open>['draft'], body: string) =>
  deck.writeText(deck.current()!.id, { body });

afterEach(() => localStorage.clear());

it('tells whoever comes back to his draft when the same field was written elsewhere meanwhile', () => {
  writeBody(open().draft, '新');
  const again = open();
  expect(again.draft.deck.current()!.slide.body).toBe('新');
  expect(again.draft.isOvertaken()).toBe(false);

  const elsewhere = {
    ...CARD,
    title: '光合作用',
    description: serializeDeck([{ title: '一', body: '别处' }]),
  };
  const { draft, writeElsewhere } = open(elsewhere);
  expect([draft.texts().title, draft.isOvertaken()]).toEqual(['光合作用', true]);
  writeElsewhere({ description: DECK });
  expect(draft.isOvertaken()).toBe(false);
  draft.setTitle('光反应');
  expect(draft.isOvertaken()).toBe(false);
  writeElsewhere({ title: '暗反应' });
  expect(draft.isOvertaken()).toBe(true);
  writeElsewhere({ title: '光反应' });
  expect(draft.isOvertaken()).toBe(false);
});

it('has nothing to lose once it says what the card says, and is forgotten when it is closed', () => {
  const { draft, close, writeElsewhere } = open();
  expect(draft.isUnsaved()).toBe(false);
  draft.deck.add();
  draft.setContent(CARD.content);
  expect(draft.isUnsaved()).toBe(false);
  draft.deck.select(0);
  writeBody(draft, '新');
  expect(draft.isUnsaved()).toBe(true);
  writeElsewhere({ description: draft.texts().description });
  expect([draft.isUnsaved(), localStorage.length]).toEqual([false, 0]);
  draft.setTitle('光反应');
  close();
  expect(open().draft.texts().title).toBe('光');
});
