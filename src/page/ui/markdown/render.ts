/**
 * Markdown as HTML for the whole page. The text comes from models, documents and imported maps, and the page can call
 * every channel of the host, so nothing gets past the sanitiser.
 */
import './markdown.css';
import createDOMPurify, { type Config, type DOMPurify } from 'dompurify';
import { isWebMode, rewriteAppImageUrls } from '../../../bridge/webBridge.ts';
import { escapeHtmlText } from './escape.ts';
import { markdownToRawHtml, typedToRawHtml } from './parser.ts';

const SANITIZER: Config = {
  USE_PROFILES: { html: true },
  ALLOWED_URI_REGEXP: /^(?:(?:https?|mailto|app-image):|[^a-z]|[a-z+.-]+(?:[^a-z+.\-:]|$))/i,
  // What could cover the page, restyle it or ask for input in its name.
  FORBID_TAGS: ['style', 'form', 'button', 'textarea', 'select', 'dialog', 'audio', 'video'],
  FORBID_ATTR: ['style', 'id', 'name'],
};

/**
 * A document can have the model write what it has read into the address of a picture, which the page would then call by
 * itself. In a talk nobody needs such pictures; slides are made from articles with theirs.
 */
const TALK_SANITIZER: Config = {
  ...SANITIZER,
  FORBID_ATTR: [...SANITIZER.FORBID_ATTR!, 'srcset', 'background', 'poster'],
};

/** More than lists and quotations need. A page whose elements lie some hundred levels deep crashes in some browsers. */
const MAX_LEVELS = 40;

const sanitizer = newSanitizer();
const talkSanitizer = newSanitizer();

talkSanitizer.addHook('beforeSanitizeElements', (node) => {
  if (node instanceof HTMLBodyElement)
    for (const picture of node.querySelectorAll('img')) linkForeign(picture);
});

/** Text and address stay, for whoever wants to see it. */
function linkForeign(picture: HTMLImageElement): void {
  const source = picture.getAttribute('src') ?? '';
  const link = document.createElement('a');
  link.href = source;
  if (!link.protocol.startsWith('http') || link.origin === location.origin) return;
  link.textContent = picture.alt || source;
  picture.replaceWith(link);
}

function newSanitizer(): DOMPurify {
  const sanitizer = createDOMPurify(window);
  sanitizer.addHook('beforeSanitizeElements', (node) => {
    if (node instanceof HTMLBodyElement) flatten(node, MAX_LEVELS);
  });
  sanitizer.addHook('uponSanitizeAttribute', (_, attribute) => {
    if (attribute.attrName === 'class') attribute.keepAttr = /^language-\S+$/.test(attribute.attrValue);
  });
  sanitizer.addHook('afterSanitizeAttributes', (element) => {
    if (element.tagName === 'A') openOutside(element);
    // The check boxes of task lists are pictures, not fields. No other field belongs into a text.
    if (element.matches('input:not([type=checkbox])')) element.remove();
    else if (element.tagName === 'INPUT') element.setAttribute('disabled', '');
  });
  return sanitizer;
}

/** What lies deeper becomes the text that it is. */
function flatten(element: Element, levels: number): void {
  for (const child of [...element.children]) {
    if (levels === 0) child.replaceWith(child.textContent);
    else flatten(child, levels - 1);
  }
}

/** Only addresses that mean something outside the page stay links. */
function openOutside(link: Element): void {
  if (/^(https?|mailto):/i.test(link.getAttribute('href') ?? '')) {
    link.setAttribute('target', '_blank');
    link.setAttribute('rel', 'noopener noreferrer');
  } else {
    link.removeAttribute('href');
  }
}

export interface MarkdownOptions {
  /** Single line breaks stay breaks, as in a book's paragraphs. */
  breaks?: boolean;
  /** A learner's own words: their signs, line breaks and indents stay as he has typed them. */
  isTyped?: boolean;
  /** Somebody's words in a talk: pictures from the web are links in it. */
  isTalk?: boolean;
}

/** The HTML for an element with the class "markdown", which gives it its look. */
export function renderMarkdown(
  text: string | null | undefined,
  { breaks = false, isTyped = false, isTalk = false }: MarkdownOptions = {},
): string {
  if (!text) return '';
  try {
    // Before the parser escapes the addresses, or they would be escaped twice.
    const source = isWebMode() ? rewriteAppImageUrls(text) : text;
    const html = isTyped ? typedToRawHtml(source) : markdownToRawHtml(source, breaks);
    return isTalk ? talkSanitizer.sanitize(html, TALK_SANITIZER) : sanitizer.sanitize(html, SANITIZER);
  } catch {
    return escapeHtmlText(text);
  }
}
