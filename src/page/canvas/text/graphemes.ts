/** One code unit is one character as long as a text holds only these: Latin, symbols, CJK and kana. */
const SINGLE_UNITS =
  /^[\t\n\x20-\u02ff\u2010-\u2027\u2030-\u205e\u2190-\u23ff\u2460-\u27bf\u3000-\u3029\u3030-\u3096\u309b-\ud7a3\uff01-\uff9d]*$/;

const segmenter = new Intl.Segmenter(undefined, { granularity: 'grapheme' });

/** The characters as a reader sees them; an emoji or a letter with its marks is never cut. */
export function splitGraphemes(text: string): string[] {
  return SINGLE_UNITS.test(text) ? text.split('') : segmentsOf(text, segmenter);
}

/** The time of a segmenter grows with the square of the text's length. */
const CHUNK_CHARS = 1_000;

export function segmentsOf(text: string, by: Intl.Segmenter): string[] {
  const segments: string[] = [];
  let start = 0;
  while (start < text.length) {
    const end = start + CHUNK_CHARS;
    const found = Array.from(by.segment(text.slice(start, end)), (part) => part.segment);
    // The last one may go on behind the chunk.
    if (end < text.length && found.length > 1) found.pop();
    for (const segment of found) {
      segments.push(segment);
      start += segment.length;
    }
  }
  return segments;
}
