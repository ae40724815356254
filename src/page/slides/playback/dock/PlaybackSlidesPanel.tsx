import { createEffect, createMemo, createSignal, Show } from 'solid-js';
import { parseDeck } from '../../../../shared/deck.ts';
import { SlideAnimationButton } from '../../animation/SlideAnimationButton.tsx';
import { SlideAnimationFrame } from '../../animation/SlideAnimationFrame.tsx';
import { fetchSlideAnimation } from '../../animation/state.ts';
import { animationTimeline } from '../../animation/timeline.ts';
import { SlideView } from '../../SlideView.tsx';
import type { LectureScope } from '../controller.ts';
import { narrationClock } from '../narrationClock.ts';

/** The slide being read as a page of text, for windows too narrow for the cards of the map. */
export function PlaybackSlidesPanel(props: { ws: LectureScope }) {
  const { playback, mm } = props.ws;
  const [folded, setFolded] = createSignal(false);
  const node = createMemo(() => mm.mindmapState.nodes.get(String(playback.current()?.nodeId)));
  const slides = createMemo(() => parseDeck(node()?.description ?? undefined));
  const slideIndex = createMemo(() => playback.currentPage()?.slideIndex ?? 0);
  const slide = createMemo(() => slides()[slideIndex()]);

  createEffect(() => {
    if (slide()) void fetchSlideAnimation(node()!.id, slideIndex());
  });

  return (
    <Show when={slide()}>
      <Show
        when={!folded()}
        fallback={
          <button
            type="button"
            class="playback-slides-tab floating"
            title="展开整屏正文，照着念的这一页读"
            onClick={() => setFolded(false)}
          >
            正文
          </button>
        }
      >
        <section class="playback-slides floating">
          <header class="playback-slides-head">
            <h2 class="playback-slides-node">{node()!.title}</h2>
            <Show when={slides().length > 1}>
              <span class="playback-slides-pager">
                {slideIndex() + 1} / {slides().length}
              </span>
            </Show>
            <SlideAnimationButton nodeId={node()!.id} slideIndex={slideIndex()} class="btn-small" />
            <button
              type="button"
              class="btn btn-small playback-slides-fold"
              title="收起整屏正文，底下就是画布，能拖能放大"
              onClick={() => setFolded(true)}
            >
              收起
            </button>
          </header>
          <div class="playback-slides-body slide-sheet">
            <SlideView
              slide={slide()!}
              narrated={{ step: playback.revealStep(), chartLabels: playback.revealChart() }}
            >
              <SlideAnimationFrame
                nodeId={node()!.id}
                slideIndex={slideIndex()}
                bounds={animationTimeline(slide())}
                clock={() => narrationClock(playback)}
              />
            </SlideView>
          </div>
        </section>
      </Show>
    </Show>
  );
}
