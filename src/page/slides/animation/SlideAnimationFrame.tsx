import './animation.css';
import { createSignal, Match, onCleanup, onMount, Show, Switch } from 'solid-js';
import { withContentPolicy } from '../generatedPage.ts';
import { animTimeMessage, injectAnimBridge, parseAnimFrameMessage } from './protocol.ts';
import { slideAnimationState } from './state.ts';
import type { AnimationTimeline } from './timeline.ts';

const ANIM_READY_TIMEOUT_MS = 6000;
/** A frame is told the time so often, and only when it has moved on by so much. */
const SEND_EVERY_S = 1 / 30;
const SEND_STEP_S = 0.02;

interface SlideAnimationFrameProps {
  nodeId: number;
  slideIndex: number;
  bounds: AnimationTimeline | null;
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
        {(page) => <AnimationPlayer html={page} bounds={props.bounds} />}
      </Match>
      <Match when={entry().result}>
        <p class="qo-anim-note">{reason()}</p>
      </Match>
    </Switch>
  );
}

/** Plays one animation over and over. */
function AnimationPlayer(props: { html: string; bounds: AnimationTimeline | null }) {
  let frame!: HTMLIFrameElement;
  const [broken, setBroken] = createSignal(false);
  /** As the animation has reported it; 0 until it is ready. */
  let duration = 0;
  let time = 0;
  let sentTime = -1;
  let sinceSent = 0;

  function tick(elapsed: number): void {
    const total = props.bounds?.total ?? 0;
    if (duration === 0 || total === 0) return;
    time = (time + elapsed) % total;
    sinceSent += elapsed;
    if (sinceSent < SEND_EVERY_S || Math.abs(time - sentTime) < SEND_STEP_S) return;
    frame.contentWindow?.postMessage(animTimeMessage(Math.min(time, duration)), '*');
    sentTime = time;
    sinceSent = 0;
  }

  function hear(event: MessageEvent): void {
    if (event.source !== frame.contentWindow) return;
    const message = parseAnimFrameMessage(event.data);
    if (!message) return;
    duration = message.kind === 'ready' ? message.duration : 0;
    setBroken(message.kind === 'broken');
  }

  onMount(() => {
    const timeout = setTimeout(() => setBroken(duration === 0), ANIM_READY_TIMEOUT_MS);
    let last = performance.now();
    let request = requestAnimationFrame(function next(now) {
      tick((now - last) / 1000);
      last = now;
      request = requestAnimationFrame(next);
    });
    window.addEventListener('message', hear);
    onCleanup(() => {
      clearTimeout(timeout);
      cancelAnimationFrame(request);
      window.removeEventListener('message', hear);
    });
  });

  return (
    <div class="qo-anim">
      <iframe
        ref={frame}
        class="qo-anim-frame"
        sandbox="allow-scripts"
        title="动画演示"
        srcdoc={withContentPolicy(injectAnimBridge(props.html))}
      />
      <Show when={broken()}>
        <p class="qo-anim-note">这份动画放不进放映——点「重做动画」重做一次。</p>
      </Show>
    </div>
  );
}
