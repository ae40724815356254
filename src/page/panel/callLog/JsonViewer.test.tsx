/*
 * Mounts the viewer into the real document body and compares the text of its rows, with carets,
 * commas and counts, to what a value should give. Rows are looked up in the whole document, so one
 * tree has to be disposed before the next is mounted, or the rows of both would be found.
 */
import { render } from 'solid-js/web';
import { afterEach, expect, it } from 'vitest';
import { JsonViewer } from './JsonViewer.tsx';

let dispose = () => {};
afterEach(() => {
  dispose();
  document.body.replaceChildren();
});

function show(value: unknown): void {
  dispose = render(() => <JsonViewer value={value} />, document.body);
}

const lines = () => [...document.querySelectorAll('.json-line')].map((line) => line.textContent);
const numbers = (count: number) => Array.from({ length: count }, (_, index) => index);

it('writes one line for each value, with a comma only after a branch that is not the last', () => {
  show({ 'a"b': [1, 'x"', null, true], c: {}, d: 2, e: [{}] });
  expect(lines()).toEqual([
    '▾{',
    '▾"a\\"b": [',
    '"0": 1',
    '"1": "x\\""',
    '"2": null',
    '"3": true',
    '],',
    '▾"c": {',
    '},',
    '"d": 2',
    '▾"e": [',
    '▾"0": {',
    '}',
    ']',
    '}',
  ]);
});

it('begins folded above 20 entries, and folds and unfolds', () => {
  show({ ...numbers(21) });
  expect(lines()).toEqual(['▸{…} { 21 }']);
  const toggle = document.querySelector<HTMLElement>('.json-toggle')!;
  toggle.click();
  expect(lines()).toHaveLength(23);
  toggle.click();
  expect(lines()).toEqual(['▸{…} { 21 }']);

  // The outer list gives 2 rows, the open list of 20 gives 22 and the folded list of 21 gives 1,
  // so 25 in all.
  dispose();
  show([numbers(20), numbers(21)]);
  expect(lines()).toHaveLength(1 + 22 + 1 + 1);
  expect(lines().at(-2)).toBe('▸"1": […] [ 21 ]');
});
