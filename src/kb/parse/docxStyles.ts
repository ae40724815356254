import { readElements } from './xml.ts';

/** What a text is by its style: a heading of a level from 1 on, a line of the table of contents, of a program, or text. */
export type ParagraphKind = number | 'contents' | 'program' | 'text';

/** Fonts whose letters are all as wide: what else would be set in them? */
const PROGRAM_FONT = /mono|consol|courier|menlo|monaco|\bcode\b|typewriter|fixedsys|等宽/i;

export function isProgramFont(name = ''): boolean {
  return PROGRAM_FONT.test(name);
}

/** By the styles' ids. A style without a word of its own on this is what the one is that it builds on. */
export function readStyles(xml: Uint8Array): Map<string, ParagraphKind> {
  const kinds = new Map<string, ParagraphKind>();
  let kind: ParagraphKind | undefined;
  let parent = '';
  readElements(xml, ({ name, attributes }) => {
    const value = attributes['w:val'] ?? '';
    if (name === 'basedOn') parent = value;
    if (name === 'outlineLvl') kind ??= headingLevel(value);
    // Every language version calls them so inside. Some programs forget the level of a heading.
    if (name === 'name' && /^toc\b/i.test(value)) kind = 'contents';
    if (name === 'name' && /^heading \d$/i.test(value)) kind = Number(value.at(-1));
    if (name === 'rFonts' && isProgramFont(attributes['w:ascii'])) kind ??= 'program';
    if (name !== 'style') return;
    kinds.set(attributes['w:styleId'] ?? '', kind ?? kinds.get(parent) ?? 'text');
    kind = undefined;
    parent = '';
  });
  return kinds;
}

/** Files count from 0; 9 stands for text. */
export function headingLevel(value: string): ParagraphKind {
  const level = Number(value);
  return level < 9 ? level + 1 : 'text';
}
