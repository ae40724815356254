import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { soundLessons } from '../src/course/drafts.ts';
import { lintLessonPlan } from '../src/course/plan/lint.ts';
import { normalizeLessonPlan } from '../src/course/plan/normalize.ts';
import { cutIntoSegments } from '../src/kb/segments/cutIntoSegments.ts';
import { sampleAnswer } from './sampleAnswers.ts';

test('the sample book becomes lessons with plans that nobody sends back', () => {
  const name = '光合作用讲义.txt';
  const text = readFileSync(`${import.meta.dirname}/${name}`, 'utf8');
  const chapters = cutIntoSegments({ text }, 'txt', name);
  const window = chapters.map(({ title, content }, id) => ({
    id,
    segment_id: id,
    title,
    source_text: content,
  }));
  const { lessons } = sampleAnswer(JSON.stringify({ window })) as {
    lessons: Parameters<typeof soundLessons>[0];
  };
  expect(soundLessons(lessons, window).map(({ title }) => title)).toContain('光反应：水、电子和 ATP');
  for (const { title, content } of chapters) {
    const plan = normalizeLessonPlan(sampleAnswer(`【本课原文】\n【原文片段：${title}】\n${content}`));
    expect(lintLessonPlan(plan)).toEqual([]);
  }
});
