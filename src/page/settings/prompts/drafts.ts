/** What is typed into prompts and not yet saved. It outlives the screen: other prompts and pages are looked at meanwhile. */
import { createStore } from 'solid-js/store';
import { keepDraft as keepInBrowser, readDraft } from '../../ui/draft.ts';

type Drafts = Record<string, { specId: string; text: string } | undefined>;

const [drafts, setDrafts] = createStore<Drafts>(readDraft<Drafts>('prompts') ?? {});

export const draftOf = (blockId: string): string | undefined => drafts[blockId]?.text;

export const hasDraft = (specId: string): boolean =>
  Object.values(drafts).some((draft) => draft?.specId === specId);

export function keepDraft(specId: string, blockId: string, text: string): void {
  setDrafts(blockId, { specId, text });
  keepInBrowser('prompts', drafts);
}

export function dropDraft(blockId: string): void {
  setDrafts(blockId, undefined);
  keepInBrowser('prompts', drafts);
}
