/** Word and web pages build formulas of elements, which differ in their names alone. */
import { accented, fractionText, grouped, scriptText } from './formulaText.ts';

type Signs = Record<string, string | undefined>;

/** One line of text for an element, from the texts of those inside. */
type Form = (parts: string[], signs: Signs) => string;

const under = (sub = '') => scriptText('_', sub);
const over = (sup = '') => scriptText('^', sup);
const withAccent = (base: string, sign: string) => accented(base, sign.trim()) ?? base + over(sign);
const fraction: Form = ([above = '', below = '']) => fractionText(above, below);
const raised: Form = ([base = '', sup]) => base + over(sup);
const lowered: Form = ([base = '', sub]) => base + under(sub);
const both: Form = ([base = '', sub, sup]) => base + under(sub) + over(sup);
const row: Form = (cells) => cells.join(', ');
const rows: Form = (lines) => lines.join('; ');
const nothing: Form = () => '';

const FORMS: Record<string, Form> = {
  f: fraction,
  sSup: raised,
  sSub: lowered,
  sSubSup: both,
  sPre: ([sub, sup, base = '']) => under(sub) + over(sup) + base,
  rad: ([degree = '', base = '']) => `${degree}√${grouped(base)}`,
  nary: ([sub, sup, base = ''], { chr = '∫' }) => `${chr}${under(sub)}${over(sup)} ${base}`,
  d: (parts, { begChr = '(', endChr = ')', sepChr = '|' }) => begChr + parts.join(sepChr) + endChr,
  acc: ([base = ''], { chr = '\u0302' }) => withAccent(base, chr),
  bar: ([base = '']) => withAccent(base, '¯'),
  func: ([name, base]) => `${name} ${base}`,
  limLow: lowered,
  limUpp: raised,
  mr: row,
  m: rows,
  eqArr: rows,

  mfrac: fraction,
  msup: raised,
  msub: lowered,
  msubsup: both,
  munder: lowered,
  mover: ([base = '', sign = '']) => withAccent(base, sign),
  munderover: both,
  msqrt: (parts) => `√${grouped(parts.join(''))}`,
  mroot: ([base = '', degree = '']) => `${degree}√${grouped(base)}`,
  mtr: row,
  mtable: rows,
  // The same formula once more, in another language.
  annotation: nothing,
  'annotation-xml': nothing,
};

/** These hold letters; between other elements stand only blanks. */
const LETTERS = new Set(['t', 'mi', 'mn', 'mo', 'mtext', 'ms']);

/** What lies deeper in a formula was made to do harm: the text around it is written anew on each level. */
const DEEPEST = 200;

interface FormulaReader {
  /** Names come without their prefix. `value` is the sign that an element of Word sets for the one around it. */
  open: (name: string, value?: string) => void;
  read: (text: string) => void;
  close: () => void;
  /** Of all that has been closed. */
  text: () => string;
}

export function formulaReader(): FormulaReader {
  const open: { name: string; parts: string[]; signs: Signs }[] = [{ name: '', parts: [], signs: {} }];
  return {
    open: (name, value) => {
      // Properties stand in an element of their own inside the one that they belong to.
      const owner = open.at(-2);
      if (owner && value !== undefined) owner.signs[name] = value;
      open.push({ name, parts: [], signs: {} });
    },
    read: (text) => {
      const { name, parts } = open.at(-1)!;
      if (LETTERS.has(name)) parts.push(text);
    },
    close: () => {
      const { name, parts, signs } = open.pop()!;
      if (name.endsWith('Pr') || open.length > DEEPEST) return;
      const form = Object.hasOwn(FORMS, name) ? FORMS[name]! : (texts: string[]) => texts.join('');
      open.at(-1)!.parts.push(form(parts, signs));
    },
    text: () => open[0]!.parts.join(''),
  };
}
