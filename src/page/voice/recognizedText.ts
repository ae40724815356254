/** How recognised words become a text. */

const LETTER_OR_DIGIT = /[a-z\d]/i;

/** Chinese needs no space between two pieces, English does. */
export function joinRecognizedText(text: string, piece: string): string {
  const isWordByWord = LETTER_OR_DIGIT.test(text.at(-1) ?? '') && LETTER_OR_DIGIT.test(piece[0] ?? '');
  return text + (isWordByWord ? ' ' : '') + piece;
}

export interface Draft {
  readDraft: () => string;
  writeDraft: (text: string) => void;
}

/**
 * Shows at the end of a draft what is being said, however often the recognition changes its mind. Once somebody else has
 * changed the draft, it only ever adds to it.
 */
export function createDictation({ readDraft, writeDraft }: Draft): (said: string) => void {
  let before = '';
  let written: string | undefined;
  let shown = '';
  let isShared = false;

  return (said) => {
    if (written === undefined) {
      if (!said) return;
      before = readDraft();
    } else isShared ||= readDraft() !== written;
    if (!isShared) writeDraft(joinRecognizedText(before, said));
    else if (said.startsWith(shown)) writeDraft(joinRecognizedText(readDraft(), said.slice(shown.length)));
    written = readDraft();
    shown = said;
  };
}
