/**
 * Markdown as HTML for the whole page. The text comes from models, documents and imported maps, and the page can call
 * every channel of the host, so nothing gets past the sanitiser.
 */
import './markdown.css';
import DOMPurify, { type Config } from 'dompurify';
import { isWebMode, rewriteAppImageUrls } from '../../../bridge/webBridge.ts';
import { escapeHtmlText } from './escape.ts';
import { markdownToRawHtml } from './parser.ts';

const SANITIZER: Config = {
  USE_PROFILES: { html: true },
  ALLOWED_URI_REGEXP: /^(?:(?:https?|mailto|app-image):|[^a-z]|[a-z+.-]+(?:[^a-z+.\-:]|$))/i,
  // What could cover the page, restyle it or ask for input in its name.
  FORBID_TAGS: ['style', 'form', 'button', 'textarea', 'select', 'dialog', 'audio', 'video'],
  FORBID_ATTR: ['style', 'id', 'name'],
};

/** More than lists and quotations need. A page whose elements lie some hundred levels deep crashes in some browsers. */
const MAX_LEVELS = 40;

const sanitizer = DOMPurify(window);

sanitizer.addHook('beforeSanitizeElements', (node) => {
  if (node instanceof HTMLBodyElement) flatten(node, MAX_LEVELS);
});

/** What lies deeper becomes the text that it is. */
function flatten(element: Element, levels: number): void {
  for (const child of [...element.children]) {
    if (levels === 0) child.replaceWith(child.textContent);
    else flatten(child, levels - 1);
  }
}

sanitizer.addHook('uponSanitizeAttribute', (_, attribute) => {
  if (attribute.attrName === 'class') attribute.keepAttr = /^language-\S+$/.test(attribute.attrValue);
});

sanitizer.addHook('afterSanitizeAttributes', (element) => {
  if (element.tagName === 'A') openOutside(element);
  // The check boxes of task lists are pictures, not fields.
  if (element.tagName === 'INPUT') element.setAttribute('disabled', '');
});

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
  /** Single line breaks stay breaks, as in what a learner typed or a book's paragraphs. */
  breaks?: boolean;
}

/** The HTML for an element with the class "markdown", which gives it its look. */
export function renderMarkdown(
  text: string | null | undefined,
  { breaks = false }: MarkdownOptions = {},
): string {
  if (!text) return '';
  try {
    // Before the parser escapes the addresses, or they would be escaped twice.
    const source = isWebMode() ? rewriteAppImageUrls(text) : text;
    return sanitizer.sanitize(markdownToRawHtml(source, breaks), SANITIZER);
  } catch {
    return escapeHtmlText(text);
  }
}
