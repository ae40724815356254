import { render } from 'solid-js/web';
import { expect, it } from 'vitest';
import { broadcast } from '../../base/events.ts';
import { startTestHost } from '../../bridge/testHost.fixture.ts';
import { addLesson, courseWithTexts } from '../../course/course.fixture.ts';
import { setLessonTexts } from '../../db/course/lessons.ts';
import { eventually } from '../../shared/eventually.fixture.ts';
import { SourceTextReader } from './SourceTextReader.tsx';

it('shows all texts on which a lesson rests, also when a new copy of the book has come, and draws a map of each', async () => {
  startTestHost();
  const { courseId, segments } = courseWithTexts(['前言', '光反应', '暗反应', '暗反应（订正）']);
  const refs = segments.map((segment_id) => ({ segment_id, role: 'main' as const, range_hint: '' }));
  const lesson = addLesson(courseId, refs.slice(0, 3));
  const drawn: string[] = [];
  const close = render(
    () => (
      <SourceTextReader
        lessonId={lesson.id}
        fontPx={14}
        onQuoteAsk={() => {}}
        onGenerateMap={(text) => drawn.push(text)}
        generating={false}
      />
    ),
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
