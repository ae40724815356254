import { render } from 'solid-js/web';
import { expect, it, vi } from 'vitest';
import { addLesson, courseWithTexts } from '../../course/course.fixture.ts';
import { appendMessages } from '../../db/sessions.ts';
import { createSession } from '../../lesson/sessions.ts';
import { eventually } from '../../shared/eventually.fixture.ts';
import { openTestMap } from '../workspace/scope.fixture.ts';
import { useLearningSession } from './learningSession.ts';
import { SourceTextReader } from './SourceTextReader.tsx';

it('shows all texts on which a lesson rests, and draws a map of each', async () => {
  // There is no model for the classmate.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockResolvedValue();
  vi.spyOn(HTMLMediaElement.prototype, 'pause').mockReturnValue();
  const { scope, mindmap } = await openTestMap();
  const { courseId, segments } = courseWithTexts(['前言', '光反应', '暗反应']);
  const { id } = createSession(
    courseId,
    mindmap.id,
    addLesson(
      courseId,
      segments.map((segment_id) => ({ segment_id })),
    ).id,
  );
  appendMessages(id, [{ role: 'assistant', content: '你好' }]);
  const learning = useLearningSession(scope);
  await learning.resumeSession(id, mindmap.id);

  const drawn: string[] = [];
  const close = render(
    () => (
      <SourceTextReader
        segmentIds={learning.learningState().sources}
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
  document.querySelectorAll('button')[1]!.click();
  expect(drawn).toEqual(['光反应的原文']);
  close();
});
