/** What of a Markdown text is spoken, and how pieces of speech join. */
import { renderMathAsText } from './mathText.ts';

const SPEECH_JOINING = /[\u3400-\u9fff\u3040-\u30ff。！？；：“”、，』」）]/;

/** One line of plain text: code, tables and pictures are for the eye only. */
export function markdownToSpeechText(text: string | null | undefined): string {
  return renderMathAsText(text)
    .replace(/```[\s\S]*?```/g, ' ')
    .replace(/^[^\n|]*\|.*$/gm, ' ')
    .replace(/!\[[^\]]*\]\([^)]*\)/g, ' ')
    .replace(/\[([^\]]*)\]\([^)]*\)/g, '$1')
    .replace(/[#>*_~`]+/g, ' ')
    .replace(/^[ \t]*[-+]\s+/gm, '')
    .replace(/\s+/g, ' ')
    .trim();
}

/** Chinese runs on without a space, everything else gets one. */
export function joinSpeech(a: string, b: string): string {
  return SPEECH_JOINING.test(a.at(-1)!) && SPEECH_JOINING.test(b[0]!) ? a + b : `${a} ${b}`;
}
