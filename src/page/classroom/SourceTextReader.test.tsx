import { render } from 'solid-js/web';
import { expect, it, vi } from 'vitest';
import { broadcast } from '../../base/events.ts';
import { startTestHost } from '../../bridge/testHost.fixture.ts';
import { addLesson, courseWithTexts } from '../../course/course.fixture.ts';
import { getOrCreateCourse } from '../../db/course/courses.ts';
import { setLessonTexts } from '../../db/course/lessons.ts';
import { insertSegments, listSegmentsOfDocument } from '../../db/course/segments.ts';
import { insertKnowledgeBase } from '../../db/knowledge/bases.ts';
import { insertDocument } from '../../db/knowledge/documents.ts';
import { eventually } from '../../shared/eventually.fixture.ts';
import type { Segment } from '../../shared/records/learning.ts';
import { SourceTextReader } from './SourceTextReader.tsx';

const props = (lessonId: number) => ({
  lessonId,
  fontPx: 14,
  onQuoteAsk: () => {},
  onGenerateMap: () => {},
  generating: false,
});

it('shows all texts on which a lesson rests, also when a new copy of the book has come, and draws a map of each', async () => {
  startTestHost();
  const { courseId, segments } = courseWithTexts(['前言', '光反应', '暗反应', '暗反应（订正）']);
  const refs = segments.map((segment_id) => ({ segment_id, role: 'main' as const, range_hint: '' }));
  const lesson = addLesson(courseId, refs.slice(0, 3));
  const drawn: string[] = [];
  const close = render(
    () => <SourceTextReader {...props(lesson.id)} onGenerateMap={(text) => drawn.push(text)} />,
    document.body,
  );
  const texts = () =>
    [...document.querySelectorAll('section .markdown')].map(({ textContent }) => textContent!.trim());
  await eventually(() => expect(texts()).toEqual(['前言的原文', '光反应的原文', '暗反应的原文']));
  setLessonTexts(lesson.id, [refs[1]!, refs[3]!]);
  broadcast('schedule:changed', { course_id: courseId });
  await eventually(() => expect(texts()).toEqual(['光反应的原文', '暗反应（订正）的原文']));
  document.querySelectorAll('button')[1]!.click();
  expect(drawn).toEqual(['暗反应（订正）的原文']);
  close();
});

it.each([
  ['md', '# 水\n## 例子\n一\n# 光\n## 例子\n二'],
  ['epub', '水\n\n例子\n\n一\n\n光\n\n例子\n\n二'],
])('opens a text on which several lessons rest where this one begins: %s', async (file_type, source_text) => {
  startTestHost();
  const { id: kb_id } = insertKnowledgeBase('书', '', '');
  const file = { filename: `a.${file_type}`, filepath: '', file_type, file_size: 1 };
  const book = insertDocument(kb_id, file, 'a')!;
  const { id: courseId } = getOrCreateCourse(kb_id);
  insertSegments(courseId, book.id, [{ chapter_index: 0, title: '一', source_text }]);
  const [{ id: segment_id }] = listSegmentsOfDocument(courseId, book.id) as [Segment];
  const { id } = addLesson(courseId, [{ segment_id, role: 'part', range_hint: '光；例子' }]);
  const shown = vi.fn();
  Element.prototype.scrollIntoView = function () {
    shown(this.textContent);
  };
  const close = render(() => <SourceTextReader {...props(id)} />, document.body);
  await eventually(() => expect(shown).toHaveBeenCalledExactlyOnceWith('光'));
  close();
});

it('shows the signs of a book as they stand, and its programs apart', async () => {
  startTestHost();
  const { id: kb_id } = insertKnowledgeBase('书', '', '');
  const book = insertDocument(
    kb_id,
    { filename: 'a.epub', filepath: '', file_type: 'epub', file_size: 1 },
    'a',
  )!;
  const { id: courseId } = getOrCreateCourse(kb_id);
  const source_text =
    '标签 <b> 和 __init__，∑_(i=1)^n a_i\n    第二行\n\n```\nif x:\n    # *注*\n```\n\n完\n\n了\n\n````\n```\n甲\n```\n````\n\n尾';
  insertSegments(courseId, book.id, [{ chapter_index: 0, title: '一', source_text }]);
  const [{ id: segment_id }] = listSegmentsOfDocument(courseId, book.id) as [Segment];
  const { id } = addLesson(courseId, [{ segment_id }]);
  const close = render(() => <SourceTextReader {...props(id)} />, document.body);
  const shown = () =>
    [...document.querySelectorAll('.markdown > *')].map((each) => [each.tagName, each.textContent]);
  await eventually(() =>
    expect(shown()).toEqual([
      ['P', '标签 <b> 和 __init__，∑_(i=1)^n a_i\n    第二行'],
      ['PRE', 'if x:\n    # *注*'],
      ['P', '完'],
      ['P', '了'],
      ['PRE', '```\n甲\n```'],
      ['P', '尾'],
    ]),
  );
  close();
});
