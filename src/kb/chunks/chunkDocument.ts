/**
 * Cuts a document into passages of a few hundred tokens. It falls into sections, by its chapters or headings: short ones
 * join the next, one of moderate size is one passage, a long one is cut inside.
 */
import type { ParsedDocument } from '../parse/document.ts';
import { finalChunkPass } from './finalPass.ts';
import { CHUNK_MAX_TOKENS, splitSectionPieces } from './pieces.ts';
import { type ChunkSection, selectSections } from './sections.ts';
import { estimateTokens } from './tokens.ts';

/** Stored with every passage, so that a base cut by older rules is known. */
export const CHUNK_INDEX_VERSION = 1;

const CHUNK_MIN_TOKENS = 250;

export interface ChunkRecord {
  content: string;
  /** Where it stands: the document's title, then its headings. */
  headingPath: string;
  tokenCount: number;
}

interface ChunkInput extends ParsedDocument {
  fileType: string;
  docTitle: string;
}

export function chunkDocument({ fileType, docTitle, ...document }: ChunkInput): ChunkRecord[] {
  const chunks: ChunkRecord[] = [];
  const emit = ({ headingPath, content }: ChunkSection) => {
    const text = content.trim();
    if (text === '') return;
    const path = joinHeadingPath(docTitle, headingPath);
    chunks.push({ content: text, headingPath: path, tokenCount: estimateTokens(text) });
  };

  let carried: ChunkSection | null = null;
  for (const next of selectSections(document, fileType)) {
    const section: ChunkSection = carried ? mergeSections(carried, next) : next;
    const tokens = estimateTokens(section.content);
    carried = tokens < CHUNK_MIN_TOKENS ? section : null;
    if (carried) continue;
    if (tokens <= CHUNK_MAX_TOKENS) emit(section);
    else {
      const [first = '', ...others] = finalChunkPass(splitSectionPieces(section.content));
      emit({ ...section, content: first });
      // What was carried into the section ends in the first one.
      for (const content of others) emit({ ...next, content });
    }
  }
  if (carried) emit(carried);
  return chunks;
}

/** The place of the second one becomes a line of the text. */
function mergeSections(first: ChunkSection, second: ChunkSection): ChunkSection {
  return { ...first, content: [first.content, second.headingPath, second.content].join('\n\n') };
}

/** The file's name without its extension. */
export function documentTitle(filename: string): string {
  return filename.replace(/\.[^.]*$/, '').trim();
}

function joinHeadingPath(title: string, sectionPath: string): string {
  return [title.trim(), sectionPath.trim()].filter(Boolean).join(' > ');
}
