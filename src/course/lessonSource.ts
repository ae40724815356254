import { getSegment } from '../db/course/segments.ts';
import type { Lesson, SegmentRef } from '../shared/records/learning.ts';

/** All that the textbook says about a lesson, as prompts quote it. Empty when its segments are gone. */
export function lessonSourceText({ segment_refs }: Pick<Lesson, 'segment_refs'>): string {
  return segment_refs
    .flatMap((ref) => {
      const segment = getSegment(ref.segment_id);
      return segment ? `【原文片段：${segment.title}】${noteOn(ref)}\n${segment.source_text}` : [];
    })
    .join('\n\n');
}

function noteOn({ role, range_hint }: SegmentRef): string {
  if (role === 'context') return '（铺垫材料，不展开讲）';
  if (role !== 'part') return '';
  return range_hint ? `（只讲指定范围）\n本课只用到其中：${range_hint}` : '（只讲指定范围）';
}
