import { expect, test } from 'vitest';
import { sampleAnswer } from './sampleAnswers.ts';

const node = {
  id: 3,
  title: '水的光解',
  content: '水分解成氧气、氢离子和电子',
  description: '给水做上标记，放出的氧气就带有标记。',
};

test.each([
  ['水分解时放出氧气，标记跟着水走，所以标记二氧化碳时在氧气里找不到它。', 10],
  ['给水做标记，放出的氧气里带有标记，说明氧气来自水。', 5],
  ['因为它很重要，所以要记住这个知识点。', 0],
])('“%s” gets %d points', (answer, score) => {
  const { questions } = sampleAnswer(JSON.stringify({ nodes: [node] })) as { questions: object[] };
  const answers = questions.map((question) => ({ ordinal: 1, answer, ...question }));
  expect(sampleAnswer(JSON.stringify({ answers, nodes: [node] }))).toMatchObject({ grades: [{ score }] });
});
