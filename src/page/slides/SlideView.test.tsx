import { createMemo, createSignal } from 'solid-js';
import { render } from 'solid-js/web';
import { expect, it } from 'vitest';
import { markdownToSlides } from '../../shared/deck.ts';
import { SlideView } from './SlideView.tsx';

it('draws the diagrams of each page to which a lecture turns', () => {
  const slides = ['┌甲┐', '┌乙┐'].map((drawing) => markdownToSlides(`\`\`\`\n${drawing}\n\`\`\``)[0]!);
  const [page, setPage] = createSignal(0);
  // Told first, as a lecture tells it.
  const step = createMemo(() => page());
  const slide = createMemo(() => slides[page()]!);
  const container = document.createElement('div');
  const dispose = render(
    () => <SlideView slide={slide()} narrated={{ step: step(), chartLabels: -1 }} />,
    container,
  );
  const drawn = () => container.querySelector('.qo-diagram')?.textContent;
  expect(drawn()).toBe('┌甲┐');
  setPage(1);
  expect(drawn()).toBe('┌乙┐');
  dispose();
});
