import { createMemo, createSignal } from 'solid-js';
import { render } from 'solid-js/web';
import { expect, it } from 'vitest';
import { markdownToSlides, parseDeck, serializeDeck } from '../../shared/deck.ts';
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

it('gives every simulation a frame of its own, since the back button would go through those of one frame', () => {
  const steps = ['甲', '乙'].map((html) => [{ say: '试一试', light: [], simulation: { html } }]);
  const slides = parseDeck(serializeDeck(steps.map((each) => ({ body: '', steps: each }))));
  const [page, setPage] = createSignal(0);
  const container = document.createElement('div');
  const dispose = render(() => <SlideView slide={slides[page()]!} />, container);
  const frame = () => container.querySelector('iframe')!;
  const first = frame();
  expect(first.srcdoc).toMatch(/甲$/);
  setPage(1);
  expect(frame().srcdoc).toMatch(/乙$/);
  expect(frame()).not.toBe(first);
  dispose();
});
