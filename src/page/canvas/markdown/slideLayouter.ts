/** What lays out slides is a quarter of the page's code, and closed cards do without it: it comes with the first deck. */
import type { layoutMarkdownDocument } from './document.ts';

let layouter: typeof layoutMarkdownDocument | null = null;
let coming: Promise<void> | null = null;
const waiting = new Set<() => void>();

const RETRY_MS = 2000;

/** Rejects when the host is away. */
export function fetchSlideLayouter(): Promise<void> {
  coming ??= import('./document.ts').then(
    (code) => {
      layouter = code.layoutMarkdownDocument;
      for (const tell of waiting) tell();
    },
    (error) => {
      setTimeout(() => {
        coming = null;
      }, RETRY_MS);
      throw error;
    },
  );
  return coming;
}

/** Null until it is here; whoever asks has it fetched. */
export function slideLayouter(): typeof layouter {
  if (!layouter) fetchSlideLayouter().catch(() => {});
  return layouter;
}

/** Tells when it has come. */
export function onSlideLayouter(listener: () => void): () => void {
  waiting.add(listener);
  return () => waiting.delete(listener);
}
