import './dock.css';
import { createEffect, onCleanup, onMount, Show } from 'solid-js';
import { usePhone } from '../../../ui/narrowScreen.ts';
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

  /** The camera keeps the card above what the dock covers. */
  const reserve = () => {
    const floor = dock.parentElement?.getBoundingClientRect().bottom ?? 0;
    playback.setBottomReserve(isPhone() ? 0 : Math.max(0, floor - dock.getBoundingClientRect().top));
  };
  /** Whoever tries a simulation out has time for it. */
  const waitForSimulation = () => {
    const isTried = document.activeElement?.matches('.playback-sim-frame, .qo-sim-frame');
    if (isTried && playback.voice() && playback.isPlaying()) playback.toggle();
  };
  onMount(() => {
    // What happens in a frame can't be heard here, but that the focus has gone there.
    window.addEventListener('blur', waitForSimulation);
    onCleanup(() => window.removeEventListener('blur', waitForSimulation));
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
      <div ref={dock} class="playback-dock" classList={{ 'playback-dock-tall': isPhone() }}>
        <Show when={isPhone()}>
          <PlaybackSlidesPanel ws={props.ws} />
        </Show>
        <PlaybackSubtitle ws={props.ws} />
        <PlaybackBar ws={props.ws} />
      </div>
    </>
  );
}
