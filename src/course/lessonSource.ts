import { getSegment } from '../db/course/segments.ts';
import { splitMarkdownSections } from '../kb/chunks/sections.ts';
import { namedTitles } from '../shared/namedTitles.ts';
import type { Lesson, SegmentRef } from '../shared/records/learning.ts';

/** A longer text can't be shown to a tutor as a whole: of a whole book he then gets the sections that the lesson names. */
const LONG_TEXT_CHARS = 50_000;

/** All that the textbook says about a lesson, as prompts quote it. Empty when its segments are gone. */
export function lessonSourceText({ segment_refs }: Pick<Lesson, 'segment_refs'>): string {
  return segment_refs
    .flatMap((ref) => {
      const segment = getSegment(ref.segment_id);
      if (!segment) return [];
      return `【原文片段：${segment.title}】${noteOn(ref)}\n${shownText(segment.source_text, ref)}`;
    })
    .join('\n\n');
}

function noteOn({ role, range_hint }: SegmentRef): string {
  if (role === 'context') return '（铺垫材料，不展开讲）';
  if (role !== 'part') return '';
  return range_hint ? `（只讲指定范围）\n本课只用到其中：${range_hint}` : '（只讲指定范围）';
}

function shownText(text: string, { role, range_hint }: SegmentRef): string {
  if (role !== 'part' || text.length <= LONG_TEXT_CHARS) return text;
  const sections = splitMarkdownSections(text).map((section) => ({
    ...section,
    titles: section.headingPath.split(' > ').filter(Boolean),
  }));
  const titles = sections.flatMap((section) => section.titles);
  const named = new Set(namedTitles(range_hint, titles));
  const shown = sections.filter((section) => section.titles.some((title) => named.has(title)));
  return shown.map(({ headingPath, content }) => `${headingPath}\n\n${content}`).join('\n\n') || text;
}
