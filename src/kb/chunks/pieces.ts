/** Cuts a long section where it hurts least: between blocks, then lines, then sentences. */
import { estimateTokens, hardCutByTokens } from './tokens.ts';

/** The largest section or block that stays whole. */
export const CHUNK_MAX_TOKENS = 900;
/** Less room than this beside a table's header is not worth repeating it. */
const LEAST_ROOM = 100;

interface ChunkBlock {
  kind: 'fence' | 'table' | 'prose';
  lines: string[];
}

export function splitSectionPieces(content: string): string[] {
  return splitIntoBlocks(content).flatMap(({ kind, lines }) => {
    const text = lines.join('\n').trim();
    if (estimateTokens(text) <= CHUNK_MAX_TOKENS) return text;
    return splitBlockByLines(text, kind === 'table').filter((piece) => piece.trim() !== '');
  });
}

function splitIntoBlocks(content: string): ChunkBlock[] {
  const blocks: ChunkBlock[] = [];
  let open: ChunkBlock | null = null;
  const join = (kind: ChunkBlock['kind'], line: string) => {
    if (open?.kind !== kind) {
      open = { kind, lines: [] };
      blocks.push(open);
    }
    open.lines.push(line);
  };
  let inFence = false;
  for (const line of content.split('\n')) {
    const text = line.trim();
    if (text.startsWith('```')) {
      if (!inFence) open = null;
      join('fence', line);
      if (inFence) open = null;
      inFence = !inFence;
    } else if (inFence) join('fence', line);
    else if (text === '') open = null;
    else join(text.startsWith('|') ? 'table' : 'prose', line);
  }
  return blocks;
}

/** Every piece of a table begins with its header, the first two lines. */
function splitBlockByLines(text: string, isTable: boolean): string[] {
  const lines = text.split('\n');
  const top = isTable && lines.length > 2 ? lines.slice(0, 2).join('\n') : '';
  const room = CHUNK_MAX_TOKENS - (top === '' ? 0 : estimateTokens(top) + 1);
  const header = room >= LEAST_ROOM ? top : '';
  const limit = room >= LEAST_ROOM ? room : CHUNK_MAX_TOKENS;

  const pieces: string[][] = [];
  let size = 0;
  for (const unit of lines.slice(header === '' ? 0 : 2).flatMap((line) => unitsOf(line, limit))) {
    const tokens = estimateTokens(unit);
    if (pieces.length === 0 || size + 1 + tokens > limit) {
      pieces.push([unit]);
      size = tokens;
    } else {
      pieces.at(-1)!.push(unit);
      size += 1 + tokens;
    }
  }
  return pieces.map((units) => (header === '' ? '' : `${header}\n`) + units.join('\n').trim());
}

function unitsOf(line: string, limit: number): string[] {
  if (line.trim() === '') return [];
  if (estimateTokens(line) <= limit) return [line];
  return splitSentences(line).flatMap((sentence) =>
    estimateTokens(sentence) <= limit ? sentence : hardCutByTokens(sentence, limit),
  );
}

/** Behind an end mark; a point inside a number or a name ends nothing. */
const SENTENCE_END_PATTERN = /(?<=[。．！？；;!?])|(?<=\.)(?![A-Za-z0-9])/;

export function splitSentences(line: string): string[] {
  return line
    .split(SENTENCE_END_PATTERN)
    .map((sentence) => sentence.trim())
    .filter(Boolean);
}
