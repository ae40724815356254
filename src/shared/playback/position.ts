/**
 * Where a lecture stands. A sentence is named by its step, page and place in the page, or by one running number over the
 * whole script.
 */
import type { PlaybackPage, PlaybackStep } from './script.ts';

export interface SegmentPosition {
  step: number;
  page: number;
  segment: number;
}

/** A stretch of the seek track: a teaching turn, or a step of a script without turns. */
export interface PlaybackChapter {
  /** Running number of its first sentence. */
  start: number;
  count: number;
  turn?: number;
  title: string;
}

export function flattenSegments(steps: readonly PlaybackStep[]): string[] {
  return steps.flatMap((step) => step.pages.flatMap((page) => page.segments));
}

const countSegments = (pages: readonly PlaybackPage[]) =>
  pages.reduce((sum, page) => sum + page.segments.length, 0);

export function globalSegmentIndex(
  steps: readonly PlaybackStep[],
  step: number,
  page: number,
  segment: number,
): number {
  const stepsBefore = steps.slice(0, step).reduce((sum, each) => sum + countSegments(each.pages), 0);
  return stepsBefore + countSegments(steps[step]?.pages.slice(0, page) ?? []) + segment;
}

export function locateSegment(steps: readonly PlaybackStep[], index: number): SegmentPosition | null {
  if (index < 0) return null;
  let left = index;
  for (const [step, { pages }] of steps.entries()) {
    for (const [page, { segments }] of pages.entries()) {
      if (left < segments.length) return { step, page, segment: left };
      left -= segments.length;
    }
  }
  return null;
}

/** The cue in force while a sentence of the page is spoken, or -1 on a page without cues. */
export function activeCueIndex(page: PlaybackPage, segment: number): number {
  if (!page.cues?.length) return -1;
  return Math.max(
    0,
    page.cues.findLastIndex((cue) => cue.from <= segment),
  );
}

/**
 * How many labels of the page's chart are drawn, or -1 for all of it: the chart grows with the sentences of its own
 * step and stands whole before and after.
 */
export function revealedChartCount(page: PlaybackPage, segment: number): number {
  const cues = page.cues ?? [];
  const charted = cues.findIndex((cue) => cue.chart);
  const active = activeCueIndex(page, segment);
  if (charted < 0 || active < charted) return -1;

  const { from, chart } = cues[charted]!;
  const total = chart!.total;
  const sentences = (cues[charted + 1]?.from ?? page.segments.length) - from;
  if (active > charted || sentences < 2 || total < 2) return total;
  const grown = Math.round(((segment - from) * (total - 1)) / (sentences - 1));
  return 1 + Math.min(total - 1, Math.max(0, grown));
}

export function turnSegmentRanges(steps: readonly PlaybackStep[]): PlaybackChapter[] {
  const chapters: PlaybackChapter[] = [];
  let start = 0;
  for (const { pages, turn, title } of steps) {
    const count = countSegments(pages);
    const last = chapters.at(-1);
    if (turn !== undefined && last?.turn === turn) last.count += count;
    else if (count > 0 && turn !== undefined) {
      chapters.push({ start, count, turn, title: `第 ${turn} 次讲解` });
    } else if (count > 0) chapters.push({ start, count, title: title || '本页' });
    start += count;
  }
  return chapters;
}
