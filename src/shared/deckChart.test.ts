import { describe, expect, it } from 'vitest';
import { chartMathToText, cleanChartText, validateChartSpec } from './deckChart.ts';

const bar = { type: 'bar', title: 't', labels: ['a', 'b'], series: [{ name: 'n', values: [1, 2] }] };

describe('chart specifications', () => {
  it('reads numbers written as text, older axis names and lists without names', () => {
    const chart = validateChartSpec({ ...bar, x_title: ' x  axis ', series: [{ values: [' 1.5 ', 2] }] });
    expect(chart).toEqual({
      type: 'bar',
      title: 't',
      labels: ['a', 'b'],
      series: [{ name: '', values: [1.5, 2] }],
      xTitle: 'x axis',
      yTitle: '',
    });
  });

  it.each<[string, object]>([
    ['a blank value', { series: [{ values: [1, ' '] }] }],
    ['a value too few', { series: [{ values: [1] }] }],
    ['a label of 25 characters', { labels: ['a', 'x'.repeat(25)] }],
    ['a blank label', { labels: ['a', ' '] }],
    ['17 labels', { labels: Array(17).fill('a'), series: [{ values: Array(17).fill(1) }] }],
    ['no series', { series: [] }],
    ['an unknown type', { type: 'radar' }],
    ['a pie of two series', { type: 'pie', series: [bar.series[0], bar.series[0]] }],
    ['a title that is no text', { title: 5 }],
  ])('refuses %s', (_, change) => expect(validateChartSpec({ ...bar, ...change })).toBeNull());

  it('gives a pie no axes', () => {
    expect(validateChartSpec({ ...bar, type: 'pie', xTitle: 'x' })?.xTitle).toBe('');
  });
});

it('cuts long names, but never through an emoji', () => {
  expect(cleanChartText('x'.repeat(50), 40, false)).toBe('x'.repeat(40));
  expect(cleanChartText(`${'x'.repeat(39)}😀`, 40, false)).toBe('x'.repeat(39));
});

it('writes math out unless a label would outgrow its limit', () => {
  const chart = validateChartSpec({ ...bar, labels: ['$x^2$', 'b'] })!;
  expect(chartMathToText(chart).labels).toEqual(['x²', 'b']);
  const long = validateChartSpec({ ...bar, labels: ['$a=b=c=d=e=f=g=h=i=j$', 'b'] })!;
  expect(chartMathToText(long)).toBe(long);
});
