import { MARKDOWN_LINK, MARKDOWN_PICTURE } from '../../../../shared/markdownLinks.ts';

/** A sentence as it is shown below the map: on one line, without Markdown marks. */
export function stripMarkdownForSubtitle(text: string): string {
  return text
    .replace(/```[\s\S]*?```/g, ' ')
    .replace(/`([^`]*)`/g, '$1')
    .replace(MARKDOWN_PICTURE, ' ')
    .replace(MARKDOWN_LINK, '$1')
    .replace(/^ {0,3}#{1,6}\s+/gm, '')
    .replace(/^ {0,3}>/gm, '')
    .replace(/^ {0,3}[-*+]\s+/gm, '')
    .replace(/\*\*(.+?)\*\*/g, '$1')
    .replace(/__(.+?)__/g, '$1')
    .replace(/\*(.+?)\*/g, '$1')
    .replace(/~~(.+?)~~/g, '$1')
    .replace(/[_\s]+/g, ' ')
    .trim();
}
