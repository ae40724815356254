/**
 * Completes the segments of a document of which the course has only some. Those stay as they are, since lessons have been
 * made of them and taught.
 */
import type { SegmentInput } from '../db/course/segments.ts';
import type { Segment } from '../shared/records/learning.ts';
import { isMostlyIn, sentencesOf } from './sentences.ts';

type KnownSegment = Pick<Segment, 'id' | 'source_text'>;

/** Their order is that of the document; a known one stands where most of its text stands. */
export function addMissingSegments(
  known: readonly KnownSegment[],
  found: readonly SegmentInput[],
): (SegmentInput | Pick<Segment, 'id'>)[] {
  const taught = new Set(known.flatMap(({ source_text }) => sentencesOf(source_text)));
  const chapters = found.map(({ source_text }) => new Set(sentencesOf(source_text)));
  const placed = known.map(({ id, source_text }) => {
    const sentences = sentencesOf(source_text);
    const shared = chapters.map((chapter) => sentences.filter((sentence) => chapter.has(sentence)).length);
    return { id, place: shared.indexOf(Math.max(...shared)) };
  });
  return found.flatMap((segment, at) => {
    const here = placed.flatMap(({ id, place }) => (place === at ? { id } : []));
    return isMostlyIn(taught, [...chapters[at]!]) ? here : [...here, segment];
  });
}
