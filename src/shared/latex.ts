/** LaTeX math as plain Unicode text: formulas are spoken, quoted in prompts and drawn on the canvas as text. */
import {
  EARLY_DOUBLE_STRUCK,
  LATEX_CHAR_COMMANDS,
  LATEX_DOUBLE_STRUCK_COMMANDS,
  LATEX_FRACTION_COMMANDS,
  LATEX_FUNCTION_NAMES,
  LATEX_IGNORED_COMMANDS,
  LATEX_SKIPPED_ARGUMENT_COMMANDS,
  LATEX_SPACE_COMMANDS,
  LATEX_SYMBOLS,
  LATEX_TEXT_COMMANDS,
  SUBSCRIPT_MAP,
  SUPERSCRIPT_MAP,
} from './mathSymbols.ts';

/**
 * These get one space on each side in tidyMathSpacing. Plus and minus are left out, so "a+b" stays
 * tight while "a=b" becomes "a = b".
 */
const SPACED_MATH_SIGNS = new Set('=≡≈≠≤≥<>→⇒⇐⇔↔⟹⟺∈∉∪∩⊂⊆⊃⊇±×÷·∓⊕⊗∥∧∨∼≅∝≪≫');
/**
 * Holds the space itself too: a sign that already has one before it gets no second.
 */
const NO_SPACE_AFTER = new Set('([{⟨ ');
const NO_SPACE_BEFORE = new Set(')],.; ');
/**
 * A fraction part or radicand with one of these needs brackets, or "(a+b)/2" would read as
 * "a+b/2". Without the g flag, `test` keeps no position between calls.
 */
const FRACTION_OPERATORS = /[+\-=≡×÷,;<>≤≥≠≈∪∩]/;

/** No formula nests this deep. Garbage that does would be read again at each level. */
const MAX_NESTING = 8;

/**
 * Reads the fragment once from left to right. The nested functions share the cursor `at` and move
 * it past whatever they consume, while arguments are converted by a recursive call on their own
 * text. Spacing is left rough; callers pass the result through tidyMathSpacing.
 */
export function latexToUnicode(fragment: string, nesting = 0): string {
  if (nesting > MAX_NESTING) return fragment;
  // Found once, so that rootIndex knows without searching whether a bracket can still close. Many
  // unclosed "\sqrt[" would otherwise each scan to the end.
  const lastBracket = fragment.lastIndexOf(']');
  let out = '';
  let at = 0;

  /** Reads the next argument and moves past it. */
  const argument = () => {
    const next = readLatexArgument(fragment, at);
    at = next.end;
    return next.text;
  };
  const converted = () => latexToUnicode(argument(), nesting + 1);

  while (at < fragment.length) {
    const char = fragment[at]!;
    if (char === '\\') {
      const command = commandAt(fragment, at);
      // Must move before the command is handled, because the handlers read their arguments from
      // `at`. A backslash at the very end gives an empty command and still advances by one.
      at += 1 + command.length;
      out += command.length > 1 ? longCommand(command) : charCommand(command);
    } else if (char === '^' || char === '_') {
      at++;
      // A character with no script form stays as it is, so "^\circ" gives a plain ∘.
      out += mapScriptChars(converted().trim(), char === '^' ? SUPERSCRIPT_MAP : SUBSCRIPT_MAP);
    } else {
      at++;
      if (char === '&' || char === '\n') out += ' ';
      else if (char !== '{' && char !== '}') out += char;
    }
  }
  return out;

  function charCommand(command: string): string {
    const text = LATEX_CHAR_COMMANDS.get(command) ?? command;
    // Also true for "\!", which yields nothing but still swallows the spaces behind it.
    if (text.trim() === '') at = skipSpaces(fragment, at);
    return text;
  }

  function longCommand(command: string): string {
    if (LATEX_IGNORED_COMMANDS.has(command)) {
      at = skipSpaces(fragment, at);
      return '';
    }
    if (LATEX_SPACE_COMMANDS.has(command)) {
      at = skipSpaces(fragment, at);
      return ' ';
    }
    if (LATEX_SKIPPED_ARGUMENT_COMMANDS.has(command)) {
      argument();
      return '';
    }
    if (command === 'pmod' || command === 'pod') return ` (mod ${converted().trim()})`;
    if (command === 'bmod' || command === 'mod') {
      at = skipSpaces(fragment, at);
      return ' mod ';
    }
    if (LATEX_FRACTION_COMMANDS.has(command)) {
      // The left call must run first, since each one moves the cursor: "\frac12" reads 1, then 2.
      return `${fractionPartText(converted())}/${fractionPartText(converted())}`;
    }
    if (command === 'binom') return `(${converted().trim()}, ${converted().trim()})`;
    if (command === 'sqrt') return `${rootIndex()}√${fractionPartText(converted())}`;
    if (LATEX_DOUBLE_STRUCK_COMMANDS.has(command)) {
      return toDoubleStruck(converted().replace(/\s+/g, ' ').trim());
    }
    // Plain braces are gone by now; this drops those that "\{" and "\}" wrote out.
    if (LATEX_TEXT_COMMANDS.has(command)) return converted().replace(/[{}]/g, '');

    const symbol = LATEX_SYMBOLS.get(command);
    if (symbol === undefined) return command;
    // The space only ended the command's name: "\alpha x" becomes "αx", but "\sin x" keeps it.
    if (fragment[at] === ' ' && !LATEX_FUNCTION_NAMES.has(command)) at++;
    return symbol;
  }

  function rootIndex(): string {
    at = skipSpaces(fragment, at);
    const close = fragment[at] === '[' && at < lastBracket ? fragment.indexOf(']', at) : -1;
    if (close < 0) return '';
    const index = latexToUnicode(fragment.slice(at + 1, close), nesting + 1).trim();
    at = close + 1;
    return mapScriptChars(index, SUPERSCRIPT_MAP);
  }
}

/** The command's letters, or its single other character; empty for a backslash at the very end. */
function commandAt(text: string, backslash: number): string {
  let end = backslash + 1;
  while (end < text.length && /[A-Za-z]/.test(text[end]!)) end++;
  return end > backslash + 1 ? text.slice(backslash + 1, end) : charAt(text, end);
}

/** The whole character at a position, also where it takes two code units. */
function charAt(text: string, position: number): string {
  const code = text.codePointAt(position);
  return code === undefined ? '' : String.fromCodePoint(code);
}

/**
 * Takes a braced group without its outer braces, or else a single command or character. An
 * unclosed group runs to the end of the text, and at the end the argument is empty, so callers
 * need no check.
 */
function readLatexArgument(text: string, position: number): { text: string; end: number; grouped: boolean } {
  const start = skipSpaces(text, position);
  if (text[start] === '{') {
    let depth = 0;
    for (let i = start; i < text.length; i++) {
      if (text[i] === '{') depth++;
      else if (text[i] === '}' && --depth === 0) {
        return { text: text.slice(start + 1, i), end: i + 1, grouped: true };
      }
    }
    return { text: text.slice(start + 1), end: text.length, grouped: true };
  }
  const single = text[start] === '\\' ? `\\${commandAt(text, start)}` : charAt(text, start);
  return { text: single, end: start + single.length, grouped: false };
}

function skipSpaces(text: string, position: number): number {
  let at = position;
  while (at < text.length && /\s/.test(text[at]!)) at++;
  return at;
}

function fractionPartText(text: string): string {
  const tidy = tidyMathSpacing(text);
  return tidy.length > 1 && FRACTION_OPERATORS.test(tidy) ? `(${tidy})` : tidy;
}

/**
 * Compares each character with the one before it in the input, not in the output. In "x=±1" the
 * second sign follows a sign and gets no space, which gives "x =± 1". A sign at the very start
 * gets none before it.
 */
export function tidyMathSpacing(text: string): string {
  let out = '';
  let last = '';
  for (const char of text.replace(/\s+/g, ' ').trim()) {
    const afterSign = SPACED_MATH_SIGNS.has(last);
    const spaced = SPACED_MATH_SIGNS.has(char)
      ? last !== '' && !afterSign && !NO_SPACE_AFTER.has(last)
      : afterSign && !NO_SPACE_BEFORE.has(char);
    out += spaced ? ` ${char}` : char;
    last = char;
  }
  return out
    .replace(/([([{⟨])\s+/g, '$1')
    .replace(/\s+([)\]}⟩])/g, '$1')
    .trim();
}

function toDoubleStruck(text: string): string {
  return text.replace(/[A-Za-z0-9]/g, (char) => {
    // Lower case is tested first because its codes lie above the capitals, and those above the
    // digits. For "b", 0x62 plus the shift gives 0x1d553, which is 𝕓.
    const shift = char >= 'a' ? 0x1d552 - 0x61 : char >= 'A' ? 0x1d538 - 0x41 : 0x1d7d8 - 0x30;
    return EARLY_DOUBLE_STRUCK.get(char) ?? String.fromCodePoint(char.charCodeAt(0) + shift);
  });
}

function mapScriptChars(text: string, table: ReadonlyMap<string, string>): string {
  return Array.from(text, (char) => table.get(char) ?? char).join('');
}
