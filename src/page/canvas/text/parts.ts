/** Where a text with emoji, symbols or other scripts may be cut: between the words that the browser finds in it. */
import { segmentsOf, splitGraphemes } from './graphemes.ts';
import { belongTogether } from './marks.ts';

const words = new Intl.Segmenter(undefined, { granularity: 'word' });

/** Around these a line may break anywhere. */
const ALONE = String.raw`[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}\p{Extended_Pictographic}\p{RI}\u3000-\u303f\uff00-\uffef]`;
const BEGINS_ALONE = new RegExp(`^${ALONE}`, 'u');
const ENDS_ALONE = new RegExp(`${ALONE}\\ufe0f?$`, 'u');
/** Scripts without blanks between their words. */
const RUNNING_WORDS = /^[\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}\p{Script=Myanmar}]/u;

/** The parts of a text that stay in one piece; a blank belongs to the word before it. */
export function inseparableParts(text: string): string[] {
  const parts: string[] = [];
  let before = '';
  for (const segment of segmentsOf(text, words)) {
    for (const next of BEGINS_ALONE.test(segment) ? splitGraphemes(segment) : [segment]) {
      if (!before || canPart(before, next)) parts.push(next);
      else parts[parts.length - 1] += next;
      before = next;
    }
  }
  return parts;
}

function canPart(before: string, after: string): boolean {
  if (after === ' ' || before.endsWith(' ')) return after !== ' ';
  if (belongTogether(before.charCodeAt(before.length - 1), after.charCodeAt(0))) return false;
  return (
    ENDS_ALONE.test(before) ||
    BEGINS_ALONE.test(after) ||
    (RUNNING_WORDS.test(before) && RUNNING_WORDS.test(after)) ||
    (/[-–/]$/.test(before) && /^\p{L}/u.test(after))
  );
}
