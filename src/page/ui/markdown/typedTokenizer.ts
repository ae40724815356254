/**
 * Reads what a learner has typed or pasted. Code in backticks, lists, links and quotations are drawn; whatever else means
 * something in Markdown is a sign of his text: the "#" before a comment, the "__" around a name, the indents of a program.
 */
import type { Tokens } from 'marked';
import { BoundedTokenizer } from './boundedLexer.ts';
import { escapeHtmlText } from './escape.ts';

/** Up to a blank line, or to what is drawn otherwise. */
const PARAGRAPH = /^[^\n]+(?:\n(?! {0,3}(?:```|~~~|>|(?:[*+-]|1[.)])[ \t])|[ \t]*(?:\n|$))[^\n]+)*/;
/** In "steps[i](x)" stands none. */
const ADDRESS = /^(?:https?:|mailto:|app-image:|\/images\/)/i;

export class TypedTokenizer extends BoundedTokenizer {
  override paragraph(text: string): Tokens.Paragraph | undefined {
    const raw = PARAGRAPH.exec(text)?.[0];
    return raw ? { type: 'paragraph', raw, text: raw, tokens: this.lexer.inline(raw) } : undefined;
  }

  override link(text: string): Tokens.Link | Tokens.Image | undefined {
    const link = super.link(text);
    return link && ADDRESS.test(link.href) ? link : undefined;
  }

  /** A backslash at the end of a line stays, and the indent of the next one. */
  override br(text: string): Tokens.Br | undefined {
    const raw = /^ *\n/.exec(text)?.[0];
    return raw ? { type: 'br', raw } : undefined;
  }

  override inlineText(text: string): Tokens.Text | undefined {
    const token = super.inlineText(text);
    return token && { ...token, text: escapeHtmlText(token.text), escaped: true };
  }

  override code = nothing;
  override heading = nothing;
  override lheading = nothing;
  override hr = nothing;
  override html = nothing;
  override def = nothing;
  override table = nothing;
  override escape = nothing;
  override tag = nothing;
  override emStrong = nothing;
  override del = nothing;
}

function nothing(): undefined {}
