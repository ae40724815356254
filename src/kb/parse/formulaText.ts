/** Formulas in plain text, which has one line and one size of letters: x^2, a_(i+1), (a+b)/2. */

export type ScriptMark = '^' | '_';

/** What stands smaller and higher than the letter before it, or lower. Blanks at its end stay outside. */
export function scriptText(mark: ScriptMark, text: string): string {
  const script = text.trim();
  return script === '' ? text : mark + grouped(script) + text.slice(text.trimEnd().length);
}

export function fractionText(over: string, under: string): string {
  return `${grouped(over.trim())}/${grouped(under.trim())}`;
}

/** In brackets, unless it can only be read as one thing. */
export function grouped(text: string): string {
  return /^(?:.\p{M}*|\d+|\([^()]*\))$/u.test(text) ? text : `(${text})`;
}

/** Accents that take a place of their own, each with the one that joins the letter before it. */
const ACCENTS: Record<string, string> = {
  '¯': '\u0304',
  '‾': '\u0304',
  ˆ: '\u0302',
  '^': '\u0302',
  '˜': '\u0303',
  '~': '\u0303',
  '˙': '\u0307',
  ˇ: '\u030c',
  '→': '\u20d7',
};

/** Null for a sign that is no accent. */
export function accented(letters: string, sign: string): string | null {
  const accent = /^\p{M}$/u.test(sign) ? sign : ACCENTS[sign];
  return accent === undefined ? null : (letters + accent).normalize('NFC');
}

const RAISED: Record<string, string> = {
  ...Object.fromEntries([...'⁰¹²³⁴⁵⁶⁷⁸⁹'].map((raised, digit) => [digit, raised])),
  '+': '⁺',
  '-': '⁻',
  '−': '⁻',
};

/** Raised text outside of formulas: an exponent or the number of a note reads well as ⁹, the end of a word as it is. */
export function raisedText(text: string): string {
  if (/^[\d+−-]+$/.test(text)) return Array.from(text, (sign) => RAISED[sign]).join('');
  return /^\p{L}$|^[\p{L}\d]+[+−-][\p{L}\d]+$/u.test(text) ? scriptText('^', text) : text;
}
