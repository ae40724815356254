/**
 * What somebody is writing and has not sent yet. It lies in the browser: a page that is loaded again, as phones do with
 * those that were put away, loses no word of it.
 *
 *   const draft = draftOf(`casual/${mindmapId}`);
 *   <Composer text={draft.text()} onText={draft.write} … />
 */
import { createSignal } from 'solid-js';

const PREFIX = 'draft/';

export interface Draft {
  text: () => string;
  write: (text: string) => void;
}

const drafts = new Map<string, Draft>();

/** The text of the box with this name: "recall/12". */
export function draftOf(name: string): Draft {
  const known = drafts.get(name);
  if (known) return known;
  const [text, setText] = createSignal(readDraft<string>(name) ?? '');
  const draft = {
    text,
    write(next: string): void {
      setText(next);
      keepDraft(name, next || null);
    },
  };
  drafts.set(name, draft);
  return draft;
}

/** For whoever writes on something that was changed since he began: "这张卡". */
export const overtakenText = (what: string) => `${what}后来在别处改过：保存会换掉那里写的，取消就留着它。`;

/** For what is more than a text, such as what stands open. */
export function readDraft<T>(name: string): T | null {
  return JSON.parse(localStorage.getItem(PREFIX + name) ?? 'null');
}

/** Null when nothing is left to be kept. */
export function keepDraft(name: string, written: unknown): void {
  try {
    if (written === null) localStorage.removeItem(PREFIX + name);
    else localStorage.setItem(PREFIX + name, JSON.stringify(written));
  } catch (error) {
    // The browser's space is used up: the text is still in its box.
    console.warn('Failed to keep a draft:', error);
  }
}
