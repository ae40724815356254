import './animation.css';
import { createEffect, createMemo, createSignal, Match, onCleanup, onMount, Show, Switch } from 'solid-js';
import { GeneratedFrame } from '../GeneratedFrame.tsx';
import { type AnimationClock, createPlayhead } from './playhead.ts';
import { animTimeMessage, injectAnimBridge, parseAnimFrameMessage } from './protocol.ts';
import { slideAnimationState } from './state.ts';
import type { AnimationTimeline } from './timeline.ts';

const ANIM_READY_TIMEOUT_MS = 6000;
/** A frame is told the time so often, and only when it has moved on by so much. */
const SEND_EVERY_MS = 1000 / 30;
const SEND_STEP_S = 0.02;

interface SlideAnimationFrameProps {
  nodeId: number;
  slideIndex: number;
  bounds: AnimationTimeline | null;
  /** The lecture that narrates the slide, or null while none does. */
  clock?: () => AnimationClock | null;
}

/** The animation of a slide, or what there is to say about it: that it is being made, or why there is none. */
export function SlideAnimationFrame(props: SlideAnimationFrameProps) {
  const entry = () => slideAnimationState(props.nodeId, props.slideIndex);
  const html = () => {
    const { result } = entry();
    return result?.ready ? result.html : '';
  };
  const reason = () => {
    const { result } = entry();
    return (result && !result.ready && result.reason) || '这一页没有做出动画。';
  };

  return (
    <Switch>
      <Match when={entry().pending}>
        <p class="qo-anim-note">正在做这一页的动画，做好就挂在这一页里。</p>
      </Match>
      <Match when={html()} keyed>
        {(page) => <AnimationPlayer html={page} bounds={props.bounds} clock={props.clock} />}
      </Match>
      <Match when={entry().result}>
        <p class="qo-anim-note">{reason()}</p>
      </Match>
    </Switch>
  );
}

/** Plays one animation. No frame is asked for while its picture stands still. */
function AnimationPlayer(props: Omit<SlideAnimationFrameProps, 'nodeId' | 'slideIndex'> & { html: string }) {
  let frame!: HTMLIFrameElement;
  const [broken, setBroken] = createSignal(false);
  /** As the animation has reported it; 0 until it is ready. */
  const [duration, setDuration] = createSignal(0);
  const playhead = createMemo(() => props.bounds && createPlayhead(props.bounds));
  let sent = { time: -1, at: 0 };

  createEffect(() => {
    const timeAfter = playhead();
    const clock = props.clock?.() ?? null;
    if (duration() === 0 || !timeAfter) return;
    let time = -1;
    let last = 0;
    let request = requestAnimationFrame(function next(now) {
      const before = time;
      time = timeAfter(last && (now - last) / 1000, clock);
      last = now;
      const hasMoved = Math.abs(time - sent.time) >= SEND_STEP_S;
      if (hasMoved && now - sent.at >= SEND_EVERY_MS) {
        frame.contentWindow?.postMessage(animTimeMessage(Math.min(time, duration())), '*');
        sent = { time, at: now };
      }
      if (hasMoved || time !== before) request = requestAnimationFrame(next);
    });
    onCleanup(() => cancelAnimationFrame(request));
  });

  function hear(event: MessageEvent): void {
    if (event.source !== frame.contentWindow) return;
    const message = parseAnimFrameMessage(event.data);
    if (!message) return;
    sent = { time: -1, at: 0 };
    setDuration(message.kind === 'ready' ? message.duration : 0);
    setBroken(message.kind === 'broken');
  }

  onMount(() => {
    const timeout = setTimeout(() => setBroken(duration() === 0), ANIM_READY_TIMEOUT_MS);
    window.addEventListener('message', hear);
    onCleanup(() => {
      clearTimeout(timeout);
      window.removeEventListener('message', hear);
    });
  });

  return (
    <div class="qo-anim">
      <GeneratedFrame
        ref={frame}
        class="qo-anim-frame"
        title="动画演示"
        html={injectAnimBridge(props.html)}
      />
      <Show when={broken()}>
        <p class="qo-anim-note">这份动画放不进放映——点「重做动画」重做一次。</p>
      </Show>
    </div>
  );
}
