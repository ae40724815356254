/** Which sentence of a lecture a place on the seek track stands for. */
import type { PlaybackChapter } from '../../../../shared/playback/position.ts';

export function sentenceAt(x: number, track: { left: number; width: number }, total: number): number {
  const share = Math.min(1, Math.max(0, (x - track.left) / Math.max(1, track.width)));
  return Math.min(total - 1, Math.floor(share * total));
}

/** In the chapter being played a press means the very sentence, in any other one its beginning. */
export function pressedSentence(
  sentence: number,
  current: number,
  chapters: readonly PlaybackChapter[],
): number {
  const chapterOf = (index: number) =>
    chapters.find(({ start, count }) => index >= start && index < start + count);
  const chapter = chapterOf(sentence);
  return chapter === chapterOf(current) ? sentence : (chapter?.start ?? 0);
}

/** The part of a chapter that lies before a sentence, in percent. */
export function partBefore(sentence: number, { start, count }: PlaybackChapter): number {
  return Math.min(1, Math.max(0, (sentence - start) / count)) * 100;
}
