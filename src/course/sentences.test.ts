import { expect, it } from 'vitest';
import { isMostlyIn, sentencesOf } from './sentences.ts';

it('knows a text again that an earlier version has read in other lines', () => {
  const earlier = '第一章 光\n\n植物用光把水\n和空气变成\n糖。根从土里\n吸水。';
  const now = '第一章 光\n\n植物用光把水和空气变成糖。根从土里吸水。';
  expect(isMostlyIn(new Set(sentencesOf(earlier)), sentencesOf(now))).toBe(true);
});
