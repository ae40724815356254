import { indentOf, numeralOf } from './numerals.ts';
import { readElements } from './xml.ts';

interface Level {
  first: number;
  form: string;
  /** "%1.%2" has the numbers of the first two levels. */
  text: string;
}

/** By their depths. */
type Levels = ReadonlyMap<number, Level>;

interface List {
  /** Lists of one kind go on counting where the last one ended, but for the levels that begin anew. */
  kind: string;
  firsts: ReadonlyMap<number, number>;
}

const UNNUMBERED = new Set(['bullet', 'none']);

/** Gives each item of a Word file's lists its number, in reading order. The file only says how they are counted. */
export class DocxNumbers {
  readonly #kinds = new Map<string, Levels>();
  readonly #lists = new Map<string, List>();
  readonly #begun = new Set<string>();
  /** The last number of each level, by the kinds of lists. */
  readonly #counts = new Map<string, number[]>();

  constructor(xml: Uint8Array) {
    let level: Level = { first: 1, form: '', text: '' };
    let levels = new Map<number, Level>();
    let firsts = new Map<number, number>();
    let [kind, first] = ['', 1];
    readElements(xml, ({ name, attributes }) => {
      const value = attributes['w:val'] ?? '';
      if (name === 'start') level.first = Number(value);
      if (name === 'numFmt') level.form = value;
      if (name === 'lvlText') level.text = value;
      if (name === 'lvl') {
        levels.set(Number(attributes['w:ilvl']), level);
        level = { first: 1, form: '', text: '' };
      }
      if (name === 'abstractNum') {
        this.#kinds.set(attributes['w:abstractNumId'] ?? '', levels);
        levels = new Map();
      }
      if (name === 'abstractNumId') kind = value;
      if (name === 'startOverride') first = Number(value);
      if (name === 'lvlOverride') firsts.set(Number(attributes['w:ilvl']), first);
      if (name === 'num') {
        this.#lists.set(attributes['w:numId'] ?? '', { kind, firsts });
        firsts = new Map();
      }
    });
  }

  /** Empty for an item without one. */
  next(id: string, depth: number): string {
    const { kind = '', firsts } = this.#lists.get(id) ?? {};
    const levels = this.#kinds.get(kind);
    const level = levels?.get(depth);
    if (!levels || !level || UNNUMBERED.has(level.form)) return '';
    const place = `${id} ${depth}`;
    const beginsAnew = firsts?.has(depth) && !this.#begun.has(place);
    this.#begun.add(place);
    const first = firsts?.get(depth) ?? level.first;
    const numbers = (this.#counts.get(kind) ?? []).slice(0, depth + 1);
    numbers[depth] = beginsAnew ? first : (numbers[depth] ?? first - 1) + 1;
    this.#counts.set(kind, numbers);
    const text = level.text.replace(/%(\d)/g, (_, digit) => {
      const { first: least = 1, form = '' } = levels.get(digit - 1) ?? {};
      return numeralOf(numbers[digit - 1] ?? least, form);
    });
    const mark = text.trim();
    // Chinese marks are wide enough.
    return mark && indentOf(depth) + mark + (/[!-~]$/.test(mark) ? ' ' : '');
  }
}
