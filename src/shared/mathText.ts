/**
 * Math spans of a Markdown text, written out as Unicode. Programs use the same marks for variables, prompts and search
 * patterns, and lose their meaning with them, so in doubt a text stays as it is.
 */
import { latexToUnicode, tidyMathSpacing } from './latex.ts';

const MATH_PLACEHOLDER_MARK = '\0';
const MATH_CHARACTER = /[\\^_{}=<>/*+\-≈≡≤≥≠×÷√∑∏∞]/;

/** Words between marks that a text speaks of, as in "from $$ to $$". Formulas have them in LaTeX or an equation. */
const PROSE = /^\s(?=.*\p{Script=Han})[^\\=]*\s$/su;
/** Search patterns, prompts and the options of `find` have these, and no formula. */
const PROGRAM_SIGN =
  /(?<!\\)\\(?:[dwse](?![A-Za-z])|\d)|\.[*+?]|\[(?:\^|a-z|A-Z|0-9)|(?<!\\)\b[a-z]{2,}\\\|[a-z]|^\s*-[a-z]{4}|[=!]~ ?[ms]|~ ?\//;

/** Formulas touch both signs, or neither. */
const TOUCHES_ONE = /^\s.*\S$|^\S.*\s$|\n/;
/** What lies between two variables or patterns begins or ends so, and no formula. */
const BETWEEN_VARIABLES = /^(?:[/'"`;:)，。；、]|\|\^|\{[A-Za-z_]{2})|(?:[/"`\\(@~^，。；、]|[^\w)']')$/;
/** Behind a `$` it begins a variable. Exercises have "$x=$____" and "$x=$( )". */
const VARIABLE = /^(?:[A-Za-z$]|_(?!_)|\([A-Za-z(]{2})/;
/** Letters follow formulas that end so, as in "$m=5$kg", "$3\mu$m", "$a+b$cm", "A.$AB=CD$B.$x=2$" and "Na$^+$K$^+$". */
const BEFORE_UNIT =
  /(?:[\d)\]}]|\\[A-Za-z]{2,}|(?<![A-Za-z_\\"']|["'\s]-)[A-Za-z]|^\s*\w+ ?[=<>] ?[A-Za-z]{2}|\^[+-])\s*$/;

/** Brackets there belong to a pattern, or to `expr`. In "\(a\)/\(b\)" and "\(a\)/2" the slash divides. */
const BEFORE_PATTERN = /['^]$|[.\\]\* ?$|(?<!\\\))\/$/;
const AFTER_PATTERN = /^(?:'(?!s)| ?\\[\d{*]|\/(?!\\\(|\d))/;

/** Formulas whatever stands beside them, as in "m/\(s^2\)", "\(H_2O\)/乙醇" and "$x^2 $". */
const CLEAR_FORMULA = /^(?!.*\p{Script=Han}).*(?:\\[A-Za-z]{2}|\w\^|\w_[\d{])|^\w$/su;

/** How much of the text beside a span tells what it is. */
const BESIDE_CHARS = 3;

/** Gives what a span becomes, or null where its opening mark is none. */
type Replace = (inside: string, before: string, after: string) => string | null;

export function renderMathAsText(text: string | null | undefined): string {
  if (!text) return '';
  if (!text.includes('\\') && !text.includes('$')) return text;

  const code: string[] = [];
  const restore = (marked: string) =>
    marked.replace(/\0(\d+)\0/g, (mark, index) => code[Number(index)] ?? mark);
  const protect = (span: string) => {
    // Backticks on one line can enclose a fence that is protected already.
    code.push(restore(span));
    return `${MATH_PLACEHOLDER_MARK}${code.length - 1}${MATH_PLACEHOLDER_MARK}`;
  };

  // A mark in the text itself would stand for code that lies elsewhere, as often as it is repeated.
  let out = text.replaceAll(MATH_PLACEHOLDER_MARK, '');
  out = replaceSpans(out, '```', '```', 0, (inside) => protect(`\`\`\`${inside}\`\`\``));
  out = out.replace(/`[^`\n]*`/g, protect);
  out = replaceSpans(out, '$$', '$$', 0, (inside, _, after) =>
    isBetweenVariables(inside, after) ? null : displayMath(inside),
  );
  out = replaceSpans(out, '\\[', '\\]', 1, (inside, before, after) =>
    isPattern(inside, before, after) ? null : displayMath(inside),
  );
  out = replaceSpans(out, '\\(', '\\)', 0, (inside, before, after) =>
    isPattern(inside, before, after) ? null : inlineMath(inside),
  );
  out = replaceSpans(out, '$', '$', 0, dollarMath);
  out = out
    .replace(/(?<![ \t])[ \t]+$/gm, '')
    .replace(/\n{3,}/g, '\n\n')
    .replace(/^\n+/, '')
    .trimEnd();
  return restore(out);
}

/** Display math always stands as a paragraph of its own. */
function displayMath(inside: string): string {
  const latex = inside.trim();
  return latex ? `\n\n${tidyMathSpacing(latexToUnicode(latex))}\n\n` : '';
}

function inlineMath(inside: string): string | null {
  const latex = inside.trim();
  return latex ? tidyMathSpacing(latexToUnicode(latex)) : null;
}

function dollarMath(inside: string, before: string, after: string): string | null {
  // A digit right after the closing sign means two prices, as in "$5-$10".
  if (/\\$|:~$/.test(before) || /^\d/.test(after)) return null;
  if (TOUCHES_ONE.test(inside) && !CLEAR_FORMULA.test(inside)) return null;
  if (isBetweenVariables(inside, after)) return null;
  return MATH_CHARACTER.test(inside) ? inlineMath(inside) : `$${inside}$`;
}

function isBetweenVariables(inside: string, after: string): boolean {
  const isVariable = after.startsWith('{') || (VARIABLE.test(after) && !BEFORE_UNIT.test(inside));
  return isVariable || BETWEEN_VARIABLES.test(inside) || isProgram(inside);
}

function isPattern(inside: string, before: string, after: string): boolean {
  const isBeside = BEFORE_PATTERN.test(before) || AFTER_PATTERN.test(after);
  return (isBeside && !CLEAR_FORMULA.test(inside)) || isProgram(inside);
}

const isProgram = (inside: string) => PROSE.test(inside) || PROGRAM_SIGN.test(inside);

/**
 * Replaces every span from an opening mark to the next closing one. A pattern would look for the missing end of each
 * unclosed mark again and again.
 */
function replaceSpans(
  text: string,
  open: string,
  close: string,
  minInside: number,
  replace: Replace,
): string {
  let out = '';
  let done = 0;
  for (;;) {
    const first = text.indexOf(open, done);
    const end = first < 0 ? -1 : text.indexOf(close, first + open.length + minInside);
    if (end < 0) return out + text.slice(done);
    // Of several opening marks the last one has this end.
    const start = open === close ? first : text.lastIndexOf(open, end - open.length - minInside);
    const inside = start + open.length;
    const after = end + close.length;
    const replaced = replace(
      text.slice(inside, end),
      text.slice(Math.max(0, start - BESIDE_CHARS), start),
      text.slice(after, after + BESIDE_CHARS),
    );
    out += replaced === null ? text.slice(done, inside) : text.slice(done, start) + replaced;
    done = replaced === null ? inside : after;
  }
}
