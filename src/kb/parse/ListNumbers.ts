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
const STYLE = /list-style(?:-type)?\s*:[^;"']{0,40}?\b(none|decimal|(?:lower|upper)-[a-z]+|cjk-ideographic)/i;
const CLASSES = /\sclass=["']([^"']+)/i;

/** How lists are counted where a style sheet says so: by their class, and for all others by "ol". */
export type ListStyles = ReadonlyMap<string, string>;

export function readListStyles(css: string): ListStyles {
  const styles = new Map<string, string>();
  for (const rule of css.split('}')) {
    const [selectors = '', body = ''] = rule.split('{').slice(-2);
    const style = STYLE.exec(body)?.[1];
    if (style)
      for (const selector of selectors.split(',')) styles.set(selector.trim().split('.').at(-1)!, style);
  }
  return styles;
}

/** The numbers before the items of a web page's lists, which stand in no file. */
export class ListNumbers {
  readonly #open: List[] = [];
  readonly #styles: ListStyles;

  constructor(styles: ListStyles) {
    this.#styles = styles;
  }

  /** By their tags. */
  open(tag: string): void {
    const classes = CLASSES.exec(tag)?.[1]?.split(' ') ?? [];
    const style =
      STYLE.exec(tag)?.[1] ?? [...classes, 'ol'].map((name) => this.#styles.get(name)).find(Boolean);
    const form = style ?? FORM.exec(tag)?.[1] ?? '1';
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
