/**
 * Math spans of a Markdown text, written out as Unicode. Programs use the same marks for variables, prompts and search
 * patterns, and lose their meaning with them, so in doubt a text stays as it is.
 */
import { latexToUnicode, tidyMathSpacing } from './latex.ts';

const MATH_PLACEHOLDER_MARK = '\0';
const MATH_CHARACTER = /[\\^_{}=<>/*+\-≈≡≤≥≠×÷√∑∏∞]/;

/** Only LaTeX is written so: it is a formula whatever stands beside it, as in "$10^3$kg" and "$\mu$m". */
const SURE_LATEX = /[\^_](?:\{|\\[a-z]{2})|\\[A-Za-z]{2,}\{|\^[-+]?\d+$|^[\d.]*\\[A-Za-z]{2,}$/;

/** Formulas touch their signs, or have a blank at both. After a prompt there is a command, or what it sets. */
const SPACED_FORMULA = /^ (?![a-z]{2,}[ ./]|[A-Z_]{3,}=)[\\\w([|][^\n\u3400-\u9fff]* $/;
/** No formula begins or ends so, or has these in it, but what lies between two variables or two ends of a pattern. */
const BETWEEN_VARIABLES =
  /^(?:[\s/'`;)，、；：）”」]|\|\^|\{[A-Za-z_]{2}|[^{]*[^{\\]\})|[\s\\(（、，；：]$|[\n。"]|\s'|\/\^|[=!]~/;
/** Behind a `$` it begins a variable, as in "$HOME/bin:$PATH". Exercises have "$x=$____" and "$x=$( )". */
const VARIABLE = /^(?:[A-Za-z{@#]|_(?!_)|\([A-Za-z(<./])/;
/** "echo $$" and "/tmp/$$.log" give the number of the process. */
const BEFORE_PROCESS = /[A-Za-z\d] $|[/.\w-]$/;
const AFTER_PROCESS = /^[ /.;&|)'"，。；、]|^\n.*\S ?$/s;

/** What stands between the brackets of search patterns and of `find`, and in no formula. */
const PATTERN_SIGNS = [
  /(?<!\\)\\(?:[dwsbe](?![A-Za-z])|\d)/,
  /\.[*+?]|[a-z\])]\*$/,
  /\[(?:\^|a-z|A-Z|0-9)/,
  /(?<![\\A-Za-z])[a-z]{2,}\\\|[a-z]{2}/,
  /^\s+(?:! )?-[a-z]{4,} /,
];
/** Brackets there belong to a pattern, too. In "\(a\)/\(b\)" and "\(a\)/2" the slash divides. */
const BEFORE_PATTERN = /['^]$|(?<!\\\))\/$/;
const AFTER_PATTERN = /^(?:'|\\[\d{]|\/(?!\\\(|\d))/;
/** What stands at both sides, where a pattern begins or ends in quotes. Whole formulas stand in them as well. */
const QUOTED_PATTERN = /^(?:"[\w\\*[^.]|[\w\]*^.]")$/;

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
  out = replaceSpans(out, '$$', '$$', 0, (inside, before, after) =>
    isBetweenProcesses(inside, before, after) ? null : displayMath(inside),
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
  // Its second sign begins nothing, whatever follows.
  if (/^[A-Za-z]$/.test(inside)) return `$${inside}$`;
  // A digit right after the closing sign means two prices, as in "$5-$10".
  if (/(?:\\|:~)$/.test(before) || /^\d/.test(after)) return null;
  if (BETWEEN_VARIABLES.test(inside) && !SPACED_FORMULA.test(inside)) return null;
  if (count(inside, /(?<!\\)\{/g) !== count(inside, /(?<!\\)\}/g)) return null;
  const isName = /^['"$/]/.test(after) && /^[A-Za-z]{3}/.test(inside);
  const isProgram = isName || VARIABLE.test(after) || hasPatternSign(inside);
  if (isProgram && !SURE_LATEX.test(inside)) return null;
  return MATH_CHARACTER.test(inside) ? inlineMath(inside) : `$${inside}$`;
}

const count = (text: string, sign: RegExp) => text.match(sign)?.length;

function isBetweenProcesses(inside: string, before: string, after: string): boolean {
  const isProcess = BEFORE_PROCESS.test(before) && AFTER_PROCESS.test(inside);
  return (isProcess || VARIABLE.test(after)) && !SURE_LATEX.test(inside);
}

const hasPatternSign = (inside: string) => PATTERN_SIGNS.some((sign) => sign.test(inside));

function isPattern(inside: string, before: string, after: string): boolean {
  const sides = `${before.slice(-1)}${after.slice(0, 1)}`;
  const isBeside = BEFORE_PATTERN.test(before) || AFTER_PATTERN.test(after) || QUOTED_PATTERN.test(sides);
  return hasPatternSign(inside) || (isBeside && !SURE_LATEX.test(inside));
}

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
