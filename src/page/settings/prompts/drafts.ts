/** What is typed into prompts and not yet saved. It outlives the screen: other prompts and pages are looked at meanwhile. */
import { createStore } from 'solid-js/store';
import type { ResolvedPromptBlock } from '../../../shared/records/prompt.ts';
import { keepDraft as keepInBrowser, readDraft } from '../../ui/draft.ts';

interface Draft {
  specId: string;
  text: string;
  /** What the block said when the writing began. */
  over?: string;
}

type Drafts = Record<string, Draft | undefined>;

const [drafts, setDrafts] = createStore<Drafts>(readDraft<Drafts>('prompts') ?? {});

export const draftOf = (blockId: string): string | undefined => drafts[blockId]?.text;

export const hasDraft = (specId: string): boolean =>
  Object.values(drafts).some((draft) => draft?.specId === specId);

/** Whether saving would replace what was written elsewhere meanwhile. */
export function isOvertaken({ id, effectiveText }: ResolvedPromptBlock): boolean {
  const { over = effectiveText, text } = drafts[id] ?? {};
  return over !== effectiveText && text !== effectiveText;
}

export function keepDraft(specId: string, { id, effectiveText }: ResolvedPromptBlock, text: string): void {
  setDrafts(id, { specId, text, over: drafts[id]?.over ?? effectiveText });
  keepInBrowser('prompts', drafts);
}

export function dropDraft(blockId: string): void {
  setDrafts(blockId, undefined);
  keepInBrowser('prompts', drafts);
}
