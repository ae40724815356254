import { numeralOf } from './numerals.ts';

interface List {
  /** Of its last item; null where items have none. */
  number: number | null;
  form: string;
  /** Below the words of the item around it, as Markdown wants it. */
  indent: number;
  /** Where the words of its last item begin. */
  inside: number;
}

const START = /\sstart=["']?(-?\d{1,6})/i;
const VALUE = /\svalue=["']?(-?\d{1,6})/i;
const FORM = /\stype=["']?([1ai])\b/i;
const STYLE = /list-style(?:-type)?:[^;"']*?\b(none|(?:lower|upper)-[a-z]+|cjk-ideographic)/i;
const DEEPEST = 12;

/** The numbers before the items of a web page's lists, which stand in no file. */
export class ListNumbers {
  readonly #open: List[] = [];

  /** By their tags. */
  open(tag: string): void {
    const form = STYLE.exec(tag)?.[1] ?? FORM.exec(tag)?.[1] ?? '1';
    const isNumbered = /^<ol/i.test(tag) && form !== 'none';
    const indent = this.#open.at(-1)?.inside ?? 0;
    const number = isNumbered ? Number(START.exec(tag)?.[1] ?? 1) - 1 : null;
    this.#open.push({ number, form, indent, inside: indent });
  }

  /** Whether its items had numbers. */
  close(): boolean {
    return typeof this.#open.pop()?.number === 'number';
  }

  /** Empty for an item without one. */
  next(tag: string): string {
    const list = this.#open.at(-1);
    if (!list || list.number === null) return '';
    list.number = Number(VALUE.exec(tag)?.[1] ?? list.number + 1);
    const mark = `${numeralOf(list.number, list.form)}. `;
    // Markdown knows only digits.
    if (/^\d/.test(mark)) list.inside = Math.min(DEEPEST, list.indent + mark.length);
    return ' '.repeat(list.indent) + mark;
  }
}
