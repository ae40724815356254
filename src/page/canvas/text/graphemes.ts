/** One code unit is one character as long as a text holds only these: Latin, symbols, CJK and kana. */
const SINGLE_UNITS =
  /^[\t\n\x20-\u02ff\u2010-\u2027\u2030-\u205e\u2190-\u23ff\u2460-\u27bf\u3000-\u3029\u3030-\u3096\u309b-\ud7a3\uff01-\uff9d]*$/;

const segmenter = new Intl.Segmenter(undefined, { granularity: 'grapheme' });

/** The characters as a reader sees them; an emoji or a letter with its marks is never cut. */
export function splitGraphemes(text: string): string[] {
  return SINGLE_UNITS.test(text)
    ? text.split('')
    : Array.from(segmenter.segment(text), (part) => part.segment);
}
