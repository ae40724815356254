import { CHUNK_MAX_TOKENS, splitSentences } from './pieces.ts';
import { estimateTokens, hardCutByTokens } from './tokens.ts';

const CHUNK_TARGET_TOKENS = 600;
const CHUNK_OVERLAP_TOKENS = Math.round(CHUNK_TARGET_TOKENS * 0.15);
const BETWEEN = '\n\n';

/**
 * Joins the pieces of a long section to passages of about the target size. Each begins with the last sentences of the one
 * before it, so that a thought on the border is found in one of them.
 */
export function finalChunkPass(pieces: readonly string[]): string[] {
  const chunks: string[] = [];
  for (const piece of pieces.flatMap(cutToLimit)) {
    const last = chunks.at(-1);
    if (last === undefined) chunks.push(piece);
    else if (fits(last, piece, CHUNK_TARGET_TOKENS)) chunks[chunks.length - 1] = last + BETWEEN + piece;
    else {
      const overlap = lastSentences(last);
      chunks.push(overlap && fits(overlap, piece, CHUNK_MAX_TOKENS) ? overlap + BETWEEN + piece : piece);
    }
  }
  return chunks;
}

/** No passage may outgrow what an embedding service takes, whatever the document put into one line. */
function cutToLimit(piece: string): string[] {
  return estimateTokens(piece) <= CHUNK_MAX_TOKENS ? [piece] : hardCutByTokens(piece, CHUNK_MAX_TOKENS);
}

function fits(text: string, next: string, limit: number): boolean {
  return estimateTokens(text + BETWEEN + next) <= limit;
}

/** Rows of a table and lines of code say nothing by themselves. */
function lastSentences(text: string): string {
  const line = text.slice(text.lastIndexOf('\n') + 1);
  if (/^\s*(?:\||```)/.test(line)) return '';
  const sentences = splitSentences(line);
  let from = sentences.length;
  let tokens = 0;
  while (from > 0) {
    tokens += estimateTokens(sentences[from - 1]!);
    if (tokens > CHUNK_OVERLAP_TOKENS) break;
    from--;
  }
  return from < sentences.length ? line.slice(line.lastIndexOf(sentences[from]!)).trim() : '';
}
