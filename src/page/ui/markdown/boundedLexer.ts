/**
 * The Markdown lexer, reading any text in a time that grows with its length only. A model that got stuck repeats its marks
 * thousands of times; the plain lexer looks for the other end of each of them in all the rest, and the page stands still.
 */
import { Lexer, type MarkedOptions, type Token, Tokenizer, type Tokens, type TokensList } from 'marked';

/** What is nested deeper is shown as the text that it is: no room is left for it anyway. */
const MAX_NESTING = 10;
/** No real paragraph has so many marks without a place to cut it. */
const MAX_MARKS = 200;
const OPENING_MARK = /[*_~`[<\\]/g;
const MAX_HEADING_CHARS = 1_000;
const HEADING_UNDERLINE = /\n {0,3}(?:=+|-+)[ \t]*(?:\n|$)/;
/** A longer quotation goes on only as long as each line has its mark. */
const MAX_LOOSE_QUOTE_CHARS = 2_000;
const UNQUOTED_LINE = /\n(?! {0,3}>)/g;
/** No indent is so wide, and the plain lexer looks from each blank for the end of the line. Two still end it. */
const GAP = / {100,}/g;

export class BoundedLexer extends Lexer<string, string> {
  #nesting = 0;

  constructor(options: MarkedOptions<string, string>) {
    super({ ...options, tokenizer: options.tokenizer ?? new BoundedTokenizer() });
  }

  override blockTokens(text: string, tokens?: Token[], clipped?: boolean): Token[];
  override blockTokens(text: string, tokens?: TokensList, clipped?: boolean): TokensList;
  override blockTokens(text: string, tokens: Token[] = [], clipped?: boolean): Token[] {
    if (this.#nesting > MAX_NESTING) {
      tokens.push({ type: 'paragraph', raw: text, text, tokens: this.inline(text) });
      return tokens;
    }
    this.#nesting++;
    super.blockTokens(text, tokens, clipped);
    this.#nesting--;
    return tokens;
  }

  override inlineTokens(text: string, tokens: Token[] = []): Token[] {
    let start = 0;
    do {
      const end = pieceEnd(text, start);
      super.inlineTokens(text.slice(start, end).replace(GAP, '  '), tokens);
      start = end;
    } while (start < text.length);
    return tokens;
  }
}

/** Cuts before the end of a line, which may be a break, else behind a sentence or a word. */
function pieceEnd(text: string, start: number): number {
  OPENING_MARK.lastIndex = start;
  for (let marks = 0; marks <= MAX_MARKS; marks++) {
    if (!OPENING_MARK.test(text)) return text.length;
  }
  const end = OPENING_MARK.lastIndex - 1;
  const piece = text.slice(start, end);
  let lineEnd = piece.lastIndexOf('\n');
  while (lineEnd > 0 && ' \\'.includes(piece[lineEnd - 1]!)) lineEnd--;
  const sentenceEnd = Math.max(piece.lastIndexOf('。'), piece.lastIndexOf('. ')) + 1;
  const cuts = [lineEnd, sentenceEnd, piece.lastIndexOf(' '), piece.length];
  return start + cuts.find((cut) => cut > 0)!;
}

export class BoundedTokenizer extends Tokenizer<string, string> {
  override lheading(text: string): Tokens.Heading | undefined {
    return HEADING_UNDERLINE.test(text.slice(0, MAX_HEADING_CHARS)) ? super.lheading(text) : undefined;
  }

  override blockquote(text: string): Tokens.Blockquote | undefined {
    UNQUOTED_LINE.lastIndex = MAX_LOOSE_QUOTE_CHARS;
    const end = UNQUOTED_LINE.exec(text)?.index;
    return super.blockquote(text.slice(0, end));
  }
}
