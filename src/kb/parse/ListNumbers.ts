import { indentOf, numeralOf } from './numerals.ts';

interface List {
  /** Of its last item; null where items have none. */
  number: number | null;
  form: string;
  /** How many numbered lists it stands in. */
  depth: number;
}

const START = /\sstart=["']?(-?\d{1,6})/i;
const VALUE = /\svalue=["']?(-?\d{1,6})/i;
const FORM = /\stype=["']?([1ai])\b/i;
const STYLE = /list-style(?:-type)?:[^;"']*?\b(none|(?:lower|upper)-[a-z]+|cjk-ideographic)/i;

/** The numbers before the items of a web page's lists, which stand in no file. */
export class ListNumbers {
  readonly #open: List[] = [];

  /** By their tags. */
  open(tag: string): void {
    const form = STYLE.exec(tag)?.[1] ?? FORM.exec(tag)?.[1] ?? '1';
    const isNumbered = /^<ol/i.test(tag) && form !== 'none';
    const around = this.#open.at(-1);
    this.#open.push({
      number: isNumbered ? Number(START.exec(tag)?.[1] ?? 1) - 1 : null,
      form,
      depth: around ? around.depth + (around.number === null ? 0 : 1) : 0,
    });
  }

  close(): void {
    this.#open.pop();
  }

  /** Empty for an item without one. */
  next(tag: string): string {
    const list = this.#open.at(-1);
    if (!list || list.number === null) return '';
    list.number = Number(VALUE.exec(tag)?.[1] ?? list.number + 1);
    return `${indentOf(list.depth)}${numeralOf(list.number, list.form)}. `;
  }
}
