/** What a voice call reads aloud of a Markdown reply: sentences short enough to start early and to be interrupted. */
import { MARKDOWN_LINK, MARKDOWN_PICTURE } from '../../shared/markdownLinks.ts';

const SPEECH_SENTENCE_MAX_CHARS = 60;
/** A mark with the quotes and brackets that it closes, or a line break. */
const SENTENCES = /[^。！？；!?;\n]*(?:[。！？；!?;]["'”’」』）)】\]]*|\n|$)/g;
const SOFT_BREAKS = ['，', '、', '：', ',', ':'];
const LETTER_OR_DIGIT = /[\p{L}\p{N}]/u;
const HORIZONTAL_RULE = /^(?:-{3,}|_{3,}|\*{3,})$/;
const TABLE_RULE = /^\|[\s|:-]*$/;

/** Code stays as it stands; everything else loses its marks. */
export function stripMarkdownForSpeech(text: string): string {
  const kept: string[] = [];
  let fence = '';
  for (const line of text.split(/\r?\n/)) {
    const trimmed = line.trim();
    if (fence) {
      if (trimmed.startsWith(fence)) fence = '';
      else kept.push(line);
    } else if (/^(?:`{3}|~{3})/.test(trimmed)) {
      fence = trimmed.slice(0, 3);
    } else if (!TABLE_RULE.test(trimmed) && !HORIZONTAL_RULE.test(trimmed)) {
      kept.push(stripMarkdownLine(line));
    }
  }
  return kept
    .map((line) => line.trim().replace(/^，+|(?<!，)，+$/g, ''))
    .filter(Boolean)
    .join('\n');
}

function stripMarkdownLine(line: string): string {
  return line
    .replace(/^ {0,3}#{1,6}\s+/, '')
    .replace(/^ {0,3}> ?/, '')
    .replace(/^\s*[-*+]\s+(?=\S)/, '')
    .replace(/^\s*\d+\.\s+(?=\S)/, '')
    .replace(MARKDOWN_PICTURE, '$1')
    .replace(MARKDOWN_LINK, '$1')
    .replace(/`|\*|__/g, '')
    .split(/\|+/)
    .map((cell) => cell.trim())
    .join('，');
}

export function splitSpeechSentences(text: string): string[] {
  const sentences = (text.match(SENTENCES) ?? []).flatMap((piece) => cutAtSoftBreaks(piece.trim()));
  return attachSymbolOnlyPieces(sentences);
}

/** A long piece without a soft break near its start stays whole. */
function cutAtSoftBreaks(piece: string): string[] {
  const cut: string[] = [];
  let rest = piece;
  while (rest.length > SPEECH_SENTENCE_MAX_CHARS) {
    const head = rest.slice(0, SPEECH_SENTENCE_MAX_CHARS);
    const end = Math.max(...SOFT_BREAKS.map((mark) => head.lastIndexOf(mark))) + 1;
    if (end === 0) break;
    cut.push(rest.slice(0, end).trim());
    rest = rest.slice(end).trim();
  }
  return [...cut, rest].filter(Boolean);
}

/** Marks alone cannot be spoken: they go with the next sentence, or with the last one. */
function attachSymbolOnlyPieces(pieces: readonly string[]): string[] {
  const spoken: string[] = [];
  let marks = '';
  for (const piece of pieces) {
    if (LETTER_OR_DIGIT.test(piece)) {
      spoken.push(marks + piece);
      marks = '';
    } else marks += piece;
  }
  if (spoken.length > 0) spoken[spoken.length - 1] += marks;
  return spoken;
}
