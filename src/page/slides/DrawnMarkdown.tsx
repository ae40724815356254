import { createEffect, createMemo } from 'solid-js';
import { type MarkdownOptions, renderMarkdown } from '../ui/markdown/render.ts';
import { highlightSlideHtml } from './decoration.ts';

/** Markdown to read, with its diagrams drawn. */
export function DrawnMarkdown(props: MarkdownOptions & { text: string }) {
  let element!: HTMLDivElement;
  const html = createMemo(() => renderMarkdown(props.text, props));
  createEffect(() => {
    element.innerHTML = html();
    highlightSlideHtml(element, null, -1);
  });
  return <div ref={element} class="markdown" />;
}
