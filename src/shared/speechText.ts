/** What of a Markdown text is spoken, and how pieces of speech join. */
import { MARKDOWN_LINK, MARKDOWN_PICTURE } from './markdownLinks.ts';
import { renderMathAsText } from './mathText.ts';

const SPEECH_JOINING = /[\u3400-\u9fff\u3040-\u30ff。！？；：“”、，』」）]/;

/** A heading, a line of dashes and bars, and rows. A bar alone makes no table: P(A|B) is spoken. */
const TABLE = /^[^\n|]*\|.*\n(?=.*\|)[ \t|:]*-[ \t|:-]*$(?:\n[^\n|]*\|.*)*/gm;

/** One line of plain text: code, tables and pictures are for the eye only. */
export function markdownToSpeechText(text: string | null | undefined): string {
  return renderMathAsText(text)
    .replace(/```[\s\S]*?```/g, ' ')
    .replace(TABLE, ' ')
    .replace(MARKDOWN_PICTURE, ' ')
    .replace(MARKDOWN_LINK, '$1')
    .replace(/[#>*_~`]+/g, ' ')
    .replace(/^[ \t]*[-+]\s+/gm, '')
    .replace(/\s+/g, ' ')
    .trim();
}

/** What stands between two pieces of speech: Chinese runs on without a space, everything else gets one. */
export function speechGap(before: string, after: string): string {
  return SPEECH_JOINING.test(before.at(-1)!) && SPEECH_JOINING.test(after[0]!) ? '' : ' ';
}

export function joinSpeech(a: string, b: string): string {
  return a + speechGap(a, b) + b;
}
