/**
 * JSON as models write it. Small ones forget that a backslash is written twice in it: their "\frac" is read as a form feed
 * and "rac". Others leave a comma behind the last item, comments, or line breaks within a text.
 */

/** One that is cut off may end in half an escape. Without an end there, each quote in it would be read to that place again. */
const TEXT = String.raw`"[^"\\]*(?:\\[^][^"\\]*)*(?:"|\\?$)`;
const TEXT_OR_COMMENT = new RegExp(String.raw`(${TEXT})|//.*|/\*[^]*?(?:\*/|$)`, 'g');
const TEXT_OR_LAST_COMMA = new RegExp(String.raw`(${TEXT})|,(?=\s*[}\]])`, 'g');

/** Throws what `JSON.parse` throws. */
export function parseModelJson(json: string): unknown {
  return JSON.parse(
    json
      .replace(TEXT_OR_COMMENT, (_, text?: string) => (text ? withWholeEscapes(text) : ''))
      .replace(TEXT_OR_LAST_COMMA, (_, text = '') => text),
  );
}

/** Commands of LaTeX that begin like a line break or a tab. */
const COMMANDS = [
  'nabla|natural|nearrow|negthinspace|neq|newline|ngeq|nleq|nolimits|nonumber|not|notag|notin|nsubseteq|nwarrow',
  'tanh|tbinom|textbf|textcolor|textit|textrm|textsf|textstyle|texttt|tfrac|therefore|theta|thinspace|tilde|times',
  'triangle|triangleq|twoheadrightarrow',
].join('|');
/** So do these, but what is left of them is a word: "\ni = 0" is a line of a program, and "\tan apple" a column. */
const WORDS = 'ne|neg|nexists|ni|nmid|nu|tag|tan|tau|text|to|top';

const FORMULA = /(\$\$?)[^$]+\1|\\\(.{1,300}?\\\)|\\\[.{1,300}?\\\]/gs;
const WORD_IN_FORMULA = new RegExp(String.raw`\\(?:${WORDS})(?![A-Za-z])`, 'g');
const LINE_BREAK = new RegExp(String.raw`\\(?!(?:${COMMANDS}|${WORDS})(?![A-Za-z]))n`);

/** Outside of formulas a word is a command by what stands around it. */
const WORD_ALONE = String.raw`(?:nu|tau|top)["，。；]|(?:tag|text)\{|(?<=\S \\)(?:ne|to) `;
const COMMAND = `(?:${COMMANDS})(?![A-Za-z])|${WORD_ALONE}`;
const ESCAPE = String.raw`\\(?:["\\/]|u[\dA-Fa-f]{4}|[fr](?![A-Za-z])|(?!${COMMAND})[nt])`;
/** A backslash that begins none of the escapes stands for itself. */
const ESCAPE_OR_BACKSLASH = new RegExp(String.raw`(${ESCAPE})|\\'?`, 'g');

function withWholeEscapes(text: string): string {
  return text
    .replace(FORMULA, withWholeWords)
    .replace(ESCAPE_OR_BACKSLASH, (mark, known?: string) => known ?? (mark === "\\'" ? "'" : '\\\\'))
    .replace(/\p{Cc}/gu, (char) => JSON.stringify(char).slice(1, -1));
}

function withWholeWords(formula: string): string {
  // Whoever writes its other backslashes twice means its line breaks, too.
  if (formula.includes('\\\\')) return formula;
  const hasLines = LINE_BREAK.test(formula);
  // Lines between single signs may be those of a program. Those of a formula begin with its opening sign.
  const isCode = hasLines && !/^(?:\$\$|\\\[)/.test(formula);
  const isLine = (word: string, at: number) => hasLines && at === 2 && word.startsWith('\\n');
  return formula.replace(WORD_IN_FORMULA, (word, at: number) =>
    isCode || isLine(word, at) ? word : `\\${word}`,
  );
}
