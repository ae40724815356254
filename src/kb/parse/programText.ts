/** Programs among the paragraphs of a book: their blanks and lines have a meaning, which Markdown keeps between fences. */

/** Programs are full of them, sentences are not. */
const SIGNS = /[{}()[\]<>=_$\\/|#*+;]/g;
const MOST_SIGNS_IN_SENTENCES = 0.02;

/** Some books set all of their text as if it were one. */
export function isProgram(text: string): boolean {
  const signs = text.match(SIGNS)?.length ?? 0;
  return signs > MOST_SIGNS_IN_SENTENCES * text.length || !/[。！？]|[a-z][.!?]\s/.test(text);
}

/** Without the blank lines around it. */
export function programLines(text: string): string[] {
  const lines = text.replaceAll('\xa0', ' ').trimEnd().split(/\r?\n/);
  const program = lines.slice(lines.findIndex((line) => line.trim() !== ''));
  if (!isProgram(text)) return program;
  const fence = text.includes('```') ? '````' : '```';
  return [fence, ...program, fence];
}
