import './slideView.css';
import { createEffect, createMemo, type JSX, onCleanup, onMount, Show } from 'solid-js';
import type { Slide } from '../../shared/deck.ts';
import type { SlideChart } from '../../shared/deckChart.ts';
import { findFirstChart, findFirstSimulation, slideToMarkdown } from '../../shared/deckText.ts';
import { renderMarkdown } from '../ui/markdown/render.ts';
import { highlightSlideHtml } from './decoration.ts';
import { renderChartCanvas } from './decorationChart.ts';
import { withContentPolicy } from './generatedPage.ts';

interface SlideViewProps {
  slide: Slide;
  /** Stands between the chart and the simulation. */
  children?: JSX.Element;
}

/** A slide to read: its chart, its simulation, and its text with the diagrams drawn. */
export function SlideView(props: SlideViewProps) {
  let text!: HTMLDivElement;
  const chart = createMemo(() => findFirstChart(props.slide)?.chart ?? null);
  const simulation = createMemo(() => findFirstSimulation(props.slide)?.sim.html ?? null);
  const html = createMemo(() => renderMarkdown(slideToMarkdown(props.slide)));

  createEffect(() => {
    text.innerHTML = html();
    highlightSlideHtml(text, null, -1);
  });

  return (
    <>
      <Show when={chart()}>{(shown) => <ChartView chart={shown()} />}</Show>
      {props.children}
      <Show when={simulation()}>
        {(page) => (
          <div class="qo-sim-inline">
            <iframe
              class="qo-sim-frame"
              sandbox="allow-scripts"
              title="交互模拟"
              srcdoc={withContentPolicy(page())}
            />
          </div>
        )}
      </Show>
      <div ref={text} class="slide-text markdown" />
    </>
  );
}

function ChartView(props: { chart: SlideChart }) {
  let container!: HTMLDivElement;
  const draw = () => renderChartCanvas(container, props.chart, -1);

  createEffect(draw);
  onMount(() => {
    const observer = new ResizeObserver(draw);
    observer.observe(container);
    onCleanup(() => observer.disconnect());
  });

  return <div ref={container} class="qo-chart" />;
}
