import './slideView.css';
import { createEffect, createMemo, type JSX, onCleanup, onMount, Show } from 'solid-js';
import type { Slide } from '../../shared/deck.ts';
import type { SlideChart } from '../../shared/deckChart.ts';
import {
  findFirstChart,
  findFirstSimulation,
  slideToMarkdown,
  stepLitTermLists,
} from '../../shared/deckText.ts';
import { renderMarkdown } from '../ui/markdown/render.ts';
import { highlightSlideHtml } from './decoration.ts';
import { renderChartCanvas } from './decorationChart.ts';
import { GeneratedFrame } from './GeneratedFrame.tsx';

interface SlideViewProps {
  slide: Slide;
  /** How far a lecture is: the step being spoken, and the labels of the chart so far. Without one everything is shown. */
  narrated?: { step: number; chartLabels: number };
  /** Stands between the chart and the simulation. */
  children?: JSX.Element;
}

/** A slide to read: its chart, its simulation, and its text with the diagrams drawn. */
export function SlideView(props: SlideViewProps) {
  let text!: HTMLDivElement;
  let simulated: HTMLDivElement | undefined;
  const chart = createMemo(() => findFirstChart(props.slide)?.chart ?? null);
  const simulation = createMemo(() => {
    const found = findFirstSimulation(props.slide);
    const isDue = !props.narrated || props.narrated.step === found?.step;
    return found && isDue ? found.sim.html : null;
  });
  const html = createMemo(() => renderMarkdown(slideToMarkdown(props.slide)));
  const step = createMemo(() => props.narrated?.step ?? -1);

  let written: string | undefined;
  createEffect(() => {
    // In one effect: the drawings must never be overwritten with their source.
    if (html() !== written) {
      written = html();
      text.innerHTML = written;
    }
    highlightSlideHtml(text, stepLitTermLists(props.slide), step());
    const spokenOf = simulation() && props.narrated ? simulated : text.querySelector('.qo-lit, .is-lit');
    spokenOf?.scrollIntoView({ block: 'nearest', behavior: 'smooth' });
  });

  return (
    <div class="slide-page">
      <Show when={chart()}>
        {(shown) => <ChartView chart={shown()} labels={props.narrated?.chartLabels ?? -1} />}
      </Show>
      {props.children}
      <Show when={simulation()}>
        {(page) => (
          <div ref={simulated} class="qo-sim-inline">
            <GeneratedFrame class="qo-sim-frame" title="交互模拟" html={page()} />
          </div>
        )}
      </Show>
      <div ref={text} class="slide-text markdown" />
    </div>
  );
}

function ChartView(props: { chart: SlideChart; labels: number }) {
  let container!: HTMLDivElement;
  const draw = () => renderChartCanvas(container, props.chart, props.labels);

  createEffect(draw);
  onMount(() => {
    const observer = new ResizeObserver(draw);
    observer.observe(container);
    onCleanup(() => observer.disconnect());
  });

  return <div ref={container} class="qo-chart" />;
}
