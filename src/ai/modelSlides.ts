/**
 * The slides of a model's answer. What lights up while a step is spoken is found by its exact words, and models rarely quote
 * exactly: each phrase is given the words that the slide shows. Nor do they think of the bar in P(A|B), which ends a cell.
 */
import { cleanLightPhrase, normalizeSlides, type Slide } from '../shared/deck.ts';

/** A line of the body as it is shown: a row of a table has several parts, any other line has one. */
type Line = string[];

const LINE_MARK = /^\s*(?:#{1,6}|>|[-*+]|\d+[.)])\s+/;
/** White space, marks of Markdown, and what stands between the cells of a row. */
const NOT_COUNTED = /[\s*_~`#>|\\]/;
const SHORT_PHRASE = 3;
/** A model that is stuck in a loop would have the whole host look for what it repeats. */
const LONGEST_PHRASE = 300;
const MOST_PHRASES = 100;
const OPEN_BRACKET = /[(（[][^)）\]]*$/;
/** Shares of a phrase that a line must have, and have more than any other. */
const ALIKE = 0.6;
const APART = 0.15;
const BETWEEN_WORDS = /[\s|/、:：=→]+/;
const CODE_OR_ROW = /```[\s\S]*?```|^[ \t]*\|.*/gm;
const BAR_IN_BRACKETS = /(?<=[(（][^()（）|\\]*)\|(?=[^()（）|]*[)）])/g;

export function readModelSlides(value: unknown): Slide[] | null {
  return normalizeSlides(value)?.map(withWholeCells).map(withShownPhrases) ?? null;
}

function withWholeCells(slide: Slide): Slide {
  const whole = (part: string) => (part.startsWith('```') ? part : part.replace(BAR_IN_BRACKETS, '\\|'));
  return { ...slide, body: slide.body.replace(CODE_OR_ROW, whole) };
}

function withShownPhrases(slide: Slide): Slide {
  const lines = slide.body.split('\n').map(shownParts);
  const steps = slide.steps.map((step) => {
    const phrases = step.light.filter(({ length }) => length <= LONGEST_PHRASE).slice(0, MOST_PHRASES);
    const light = phrases.map((phrase) => shownPhrase(phrase, lines) ?? phrase);
    return { ...step, light: light.filter((phrase) => !isCutOff(phrase, light, lines)) };
  });
  return { ...slide, steps };
}

/** What a comma has left of a line of code, such as the "2" of "f(1, 2)", would light wherever it stands. */
function isCutOff(phrase: string, light: readonly string[], lines: readonly Line[]): boolean {
  const standsBeside = (other: string) =>
    other.length > phrase.length &&
    OPEN_BRACKET.test(other) &&
    lines.some((line) =>
      line.some((part) => part.includes(other) && part.replace(other, '').includes(phrase)),
    );
  return phrase.length <= SHORT_PHRASE && light.some(standsBeside);
}

function shownParts(line: string): Line {
  const parts = /^\s*\|/.test(line) ? line.split(/(?<!\\)\|/) : [line.replace(LINE_MARK, '')];
  return parts.map((part) => cleanLightPhrase(part.replaceAll('\\|', '|'))).filter(Boolean);
}

function shownPhrase(phrase: string, lines: readonly Line[]): string | null {
  const parts = lines.flat();
  if (parts.some((part) => part.includes(phrase))) return phrase;
  return (
    findFirst(parts, (part) => quoted(part, phrase)) ?? scattered(lines, phrase) ?? reworded(parts, phrase)
  );
}

/** The part that has most of the phrase, when no other comes near it. */
function reworded(parts: readonly string[], phrase: string): string | null {
  const wanted = [...letterPairs(phrase)];
  const ranked = parts
    .map((part) => {
      const pairs = letterPairs(part);
      return { part, share: wanted.filter((pair) => pairs.has(pair)).length / wanted.length };
    })
    .sort((a, b) => b.share - a.share);
  const [best, next] = ranked;
  if (!best || !(best.share >= ALIKE) || (next?.share ?? 0) > best.share - APART) return null;
  // A deck cuts its phrases at commas.
  return best.part
    .split(/[,，;；]/)
    .sort((a, b) => b.length - a.length)[0]!
    .trim();
}

function letterPairs(text: string): Set<string> {
  const letters = text
    .normalize('NFKC')
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]/gu, '');
  return new Set(Array.from(letters.slice(1), (letter, index) => letters[index] + letter));
}

/** The phrase as the text writes it, whatever white space, marks and widths of characters lie between. */
function quoted(text: string, phrase: string): string | null {
  const wanted = folded(phrase).join('');
  const units = folded(text);
  const start = units.join('').indexOf(wanted);
  if (wanted === '' || start < 0) return null;
  let read = 0;
  let first = -1;
  const last = units.findIndex((unit, index) => {
    read += unit.length;
    if (first < 0 && read > start) first = index;
    return read >= start + wanted.length;
  });
  return text.slice(first, last + 1);
}

/** When a line holds all words of the phrase in another order, the one that fewest other lines have. */
function scattered(lines: readonly Line[], phrase: string): string | null {
  const words = phrase.split(BETWEEN_WORDS).filter(Boolean);
  const has = (line: Line, word: string) => line.some((part) => quoted(part, word) !== null);
  const meant = lines.find((line) => words.length > 1 && words.every((word) => has(line, word)));
  if (!meant) return null;
  const uses = (word: string) => lines.filter((line) => has(line, word)).length;
  const [rarest] = words.toSorted((a, b) => uses(a) - uses(b) || b.length - a.length);
  return findFirst(meant, (part) => quoted(part, rarest!));
}

/** What counts of each UTF-16 unit of a text, so that places in it stay known. */
const folded = (text: string) =>
  text.split('').map((unit) => (NOT_COUNTED.test(unit) ? '' : unit.normalize('NFKC')));

function findFirst<Item>(items: readonly Item[], find: (item: Item) => string | null): string | null {
  for (const item of items) {
    const found = find(item);
    if (found !== null) return found;
  }
  return null;
}
