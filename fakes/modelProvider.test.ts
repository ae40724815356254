import { expect, test } from 'vitest';
import { buildCorrectPrompt } from '../src/ai/prompts/editor/messages.ts';
import { normalizeSlides } from '../src/shared/deck.ts';
import { deckForPrompt } from '../src/shared/deckText.ts';
import { ANSWER, EXPANSION, LECTURE, PHOTOSYNTHESIS_MAP, type SampleNode } from './photosynthesis.ts';
import { sampleAnswer } from './sampleAnswers.ts';
import { mapFromText } from './textAnswers.ts';

const nodeSlides = (nodes: SampleNode[]): SampleNode['slides'] =>
  nodes.flatMap((node) => [...node.slides, ...nodeSlides(node.children ?? [])]);
const slides = [...LECTURE, ...ANSWER, ...nodeSlides([...PHOTOSYNTHESIS_MAP, ...EXPANSION])];

test.each(slides.map((slide) => [slide.title, slide] as const))(
  'the sample slide “%s” survives whole, and its lit phrases stand in its body',
  (_, slide) => {
    const [kept] = normalizeSlides([slide])!;
    const extras = (steps: readonly { chart?: unknown; simulation?: unknown }[]) =>
      steps.map((step) => [step.chart !== undefined, step.simulation !== undefined]);
    expect(extras(kept!.steps)).toEqual(extras(slide.steps));
    const shown = slide.body.replaceAll('**', '');
    for (const phrase of kept!.steps.flatMap((step) => step.light)) expect(shown).toContain(phrase);
  },
);

test('a correction hands back the lecture that its prompt quotes', () => {
  const deck = JSON.stringify({ __deck: 1, slides: LECTURE });
  const context = `本节点完整的分页讲稿：\n${deckForPrompt(deck)}\n现有子节点：甲`;
  const [, prompt] = buildCorrectPrompt('光合作用', '摘要', context, null, '没有错');
  const answer = sampleAnswer(prompt!.content) as { slides: unknown[] };
  expect(answer).toMatchObject({ title: '光合作用', content: '摘要' });
  const quoted = normalizeSlides(LECTURE)!.map((slide) => ({
    ...slide,
    steps: slide.steps.map(({ simulation: _, chart, ...step }) => ({
      ...step,
      ...(chart && { chart: { ...chart, xTitle: '', yTitle: '' } }),
    })),
  }));
  expect(normalizeSlides(answer.slides)).toEqual(quoted);
});

test('pasted material keeps its headings as a tree', () => {
  const nodes = mapFromText('# 甲\n第一段。\n## 乙\n第二段。\n# 丙\n第三段。');
  expect(nodes).toMatchObject([
    {
      title: '甲',
      slides: [{ title: '第一段' }],
      children: [{ title: '乙', slides: [{ title: '第二段' }] }],
    },
    { title: '丙', children: [] },
  ]);
});
