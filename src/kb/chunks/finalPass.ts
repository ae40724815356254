import { CHUNK_MAX_TOKENS, splitSentences } from './pieces.ts';
import { estimateTokens, hardCutByTokens } from './tokens.ts';

const CHUNK_TARGET_TOKENS = 600;
const CHUNK_OVERLAP_TOKENS = Math.round(CHUNK_TARGET_TOKENS * 0.15);

/** A text that stays whole, and what stands between it and the one before it. */
interface Unit {
  text: string;
  joint: '\n' | '\n\n';
}

/**
 * Joins the pieces of a long section to passages of about the target size. Each begins with the last sentences of the one
 * before it, so that a thought on the border is found in one of them.
 */
export function finalChunkPass(pieces: readonly string[]): string[] {
  const chunks: string[] = [];
  for (const { text, joint } of pieces.flatMap(cutToLimit).flatMap(toUnits)) {
    const last = chunks.at(-1);
    const longer = last === undefined ? text : last + joint + text;
    if (last === undefined) chunks.push(text);
    else if (estimateTokens(longer) <= CHUNK_TARGET_TOKENS) chunks[chunks.length - 1] = longer;
    else {
      const overlap = lastSentences(last);
      const joined = overlap === '' ? text : overlap + joint + text;
      chunks.push(estimateTokens(joined) <= CHUNK_MAX_TOKENS ? joined : text);
    }
  }
  return chunks;
}

/** No passage may outgrow what an embedding service takes, whatever the document put into one line. */
function cutToLimit(piece: string): string[] {
  return estimateTokens(piece) <= CHUNK_MAX_TOKENS ? [piece] : hardCutByTokens(piece, CHUNK_MAX_TOKENS);
}

function toUnits(piece: string): Unit[] {
  if (isLaidOut(piece) || estimateTokens(piece) <= CHUNK_TARGET_TOKENS)
    return [{ text: piece, joint: '\n\n' }];
  return piece.split('\n').map((text, i) => ({ text, joint: i === 0 ? '\n\n' : '\n' }));
}

/** Rows of a table and lines of code say nothing by themselves. */
function isLaidOut(text: string): boolean {
  return /^\s*(?:\||```)/.test(text);
}

function lastSentences(text: string): string {
  const line = text.slice(text.lastIndexOf('\n') + 1);
  if (isLaidOut(line)) return '';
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
