import './dock.css';
import { createEffect, onCleanup, onMount, Show } from 'solid-js';
import { useNarrowScreen, usePhone } from '../../../ui/narrowScreen.ts';
import { createSeen } from '../../../ui/seen.ts';
import type { LectureScope } from '../controller.ts';
import { PlaybackBar } from './PlaybackBar.tsx';
import { PlaybackSimulationPanel } from './PlaybackSimulationPanel.tsx';
import { PlaybackSlidesPanel } from './PlaybackSlidesPanel.tsx';
import { PlaybackSubtitle } from './PlaybackSubtitle.tsx';

/** What lies over the map while a lecture plays: subtitle, controls, and the simulation of the step being spoken. */
export function PlaybackDock(props: { ws: LectureScope }) {
  let dock!: HTMLDivElement;
  const { playback } = props.ws;
  // Too narrow to read the cards of the map: the slide is shown as text instead.
  const isPhone = usePhone();
  const isNarrow = useNarrowScreen();
  const isSeen = createSeen(() => true);

  /** The camera keeps the card above the dock, unless that stands beside it, or shows a slide over all of the map. */
  const reserve = () => {
    const page = dock.parentElement!.getBoundingClientRect();
    const { top } = dock.getBoundingClientRect();
    const isBeside = isPhone() && !isNarrow();
    playback.setBottomReserve(isBeside || top <= page.top ? 0 : Math.max(0, page.bottom - top));
  };
  /** Whoever tries a simulation out has time for it. */
  const waitForSimulation = () => {
    const isTried = document.activeElement?.matches('.playback-sim-frame, .qo-sim-frame');
    if (isTried && playback.voice() && playback.isPlaying()) playback.toggle();
  };
  onMount(() => {
    // What happens in a frame can't be heard here, but that the focus has gone there. Firefox tells where a moment later.
    const onBlur = () => setTimeout(waitForSimulation);
    window.addEventListener('blur', onBlur);
    onCleanup(() => window.removeEventListener('blur', onBlur));
    const observer = new ResizeObserver(reserve);
    observer.observe(dock);
    createEffect(reserve);
    onCleanup(() => {
      observer.disconnect();
      playback.setBottomReserve(0);
    });
  });

  return (
    <>
      <Show when={!isPhone()}>
        <PlaybackSimulationPanel ws={props.ws} />
      </Show>
      <div
        ref={dock}
        class="playback-dock"
        classList={{ 'playback-dock-tall': isPhone(), unseen: !isSeen() }}
      >
        <Show when={isPhone()}>
          <PlaybackSlidesPanel ws={props.ws} />
        </Show>
        <PlaybackSubtitle ws={props.ws} />
        <PlaybackBar ws={props.ws} />
      </div>
    </>
  );
}
