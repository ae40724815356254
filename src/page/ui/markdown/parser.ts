/** The page's one Markdown parser: screens render its HTML, the canvas lays out from its tokens. */
import { Marked, type TokenizerExtension, type TokensList } from 'marked';
import { BoundedLexer } from './boundedLexer.ts';
import { TypedTokenizer } from './typedTokenizer.ts';

const HAS_CJK = /[\u3000-\u303f\u3400-\u9fff\uff00-\uffef]/;

/**
 * Bold around Chinese, Japanese or full-width text. The standard rules want a blank or punctuation beside the asterisks,
 * which such text does not have, as in "**注意：**不要".
 */
const cjkStrong: TokenizerExtension = {
  name: 'cjkStrong',
  level: 'inline',
  start(rest) {
    const at = rest.indexOf('**');
    return at < 0 ? undefined : at;
  },
  tokenizer(rest) {
    const match = /^\*\*((?:[^*]|\*(?!\*))+?)\*\*(?!\*)/.exec(rest);
    const text = match?.[1];
    if (!text || text !== text.trim() || !HAS_CJK.test(text)) return undefined;
    return { type: 'strong', raw: match[0], text, tokens: this.lexer.inlineTokens(text) };
  },
};

const marked = new Marked({ extensions: [cjkStrong] });

export function markdownTokens(text: string): TokensList {
  return new BoundedLexer(marked.defaults).lex(text);
}

/** Unsafe as it stands: only `renderMarkdown` may put it into the page. */
export function markdownToRawHtml(text: string, breaks: boolean): string {
  const options = { ...marked.defaults, breaks };
  return marked.parser(new BoundedLexer(options).lex(text), options);
}

/** As unsafe. Of what a learner has typed only the plainest marks are drawn. */
export function typedToRawHtml(text: string): string {
  const options = { ...marked.defaults, breaks: true, extensions: null, tokenizer: new TypedTokenizer() };
  return marked.parser(new BoundedLexer(options).lex(text), options);
}
