import './canvasAnimation.css';
import { createEffect, createMemo, createSignal, onCleanup, Show } from 'solid-js';
import { parseDeck } from '../../../shared/deck.ts';
import type { CanvasEngine } from '../../canvas/engine/CanvasEngine.ts';
import type { CanvasScope } from '../../canvas/scope.ts';
import type { LectureScope } from '../playback/controller.ts';
import { narrationClock } from '../playback/narrationClock.ts';
import { SlideAnimationFrame } from './SlideAnimationFrame.tsx';
import { fetchSlideAnimation, pendingSlideAnimationKeys, readySlideAnimationKeys } from './state.ts';
import { animationTimeline } from './timeline.ts';

interface CanvasAnimationOverlayProps {
  ws: CanvasScope & LectureScope;
  engine: CanvasEngine;
}

/** Lays the live animation of a slide over the room that its open card keeps for it. */
export function CanvasAnimationOverlay(props: CanvasAnimationOverlayProps) {
  let band!: HTMLDivElement;
  const { mm, render, playback, foreground } = props.ws;
  const [openId, setOpenId] = createSignal<string | null>(null);
  const [shownPage, setShownPage] = createSignal<number | null>(null);
  const slides = createMemo(() =>
    parseDeck(mm.mindmapState.nodes.get(openId() ?? '')?.description ?? undefined),
  );

  createEffect(() => {
    slides().forEach((_, page) => void fetchSlideAnimation(Number(openId()), page));
  });
  createEffect(() => {
    render.animReady = new Set(readySlideAnimationKeys());
    render.animPending = new Set(pendingSlideAnimationKeys());
    props.engine.invalidateNodeLayout();
  });

  let placed = '';
  const place = () => {
    const { engine } = props;
    const room = engine.animationRect();
    setOpenId(engine.expandedNodeId);
    setShownPage(room && engine.renderedPageIndex(engine.expandedNodeId!));
    if (!room) return;
    const [x, y, w, h] = [room.x, room.y, room.w, room.h].map(Math.round);
    const css = `left: ${x}px; top: ${y}px; width: ${w}px; height: ${h}px`;
    if (css !== placed) band.style.cssText = css;
    placed = css;
  };
  createEffect(() => onCleanup(props.engine.onFrame(place)));

  /** A lecture leads the animation of the slide that it narrates. */
  const clock = () => {
    const isNarrated =
      String(playback.current()?.nodeId) === openId() && playback.currentPage()?.slideIndex === shownPage();
    return isNarrated ? narrationClock(playback) : null;
  };

  return (
    <div class="canvas-anim-layer">
      <div ref={band} class="canvas-anim-band" hidden={shownPage() === null}>
        {/* Behind another map only a lecture's own animation keeps its place. */}
        <Show when={shownPage() !== null && (foreground() || playback.active())}>
          <SlideAnimationFrame
            nodeId={Number(openId())}
            slideIndex={shownPage()!}
            bounds={animationTimeline(slides()[shownPage()!])}
            clock={clock}
          />
        </Show>
      </div>
    </div>
  );
}
