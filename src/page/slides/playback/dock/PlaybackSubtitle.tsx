import ChevronLeft from 'lucide-solid/icons/chevron-left';
import ChevronRight from 'lucide-solid/icons/chevron-right';
import { createEffect, createSignal, onCleanup, onMount, Show } from 'solid-js';
import { isForMap } from '../../../canvas/input/keyboard.ts';
import { isComposing } from '../../../ui/composing.ts';
import { IconButton } from '../../../ui/IconButton.tsx';
import type { LectureScope } from '../controller.ts';
import { stripMarkdownForSubtitle } from './subtitleText.ts';

/** The sentence being spoken, between the buttons that go back and on by one. */
export function PlaybackSubtitle(props: { ws: LectureScope }) {
  let line: HTMLParagraphElement | undefined;
  const { playback, foreground } = props.ws;
  const text = () => stripMarkdownForSubtitle(playback.subtitle());
  /** Never shrinks, so that the bar below keeps its place from sentence to sentence. */
  const [height, setHeight] = createSignal(0);

  createEffect(() => {
    if (text()) setHeight((tallest) => Math.max(tallest, line?.offsetHeight ?? 0));
  });

  /** Heard before any button that has the focus, and left to it all the same. */
  function stepByKey(event: KeyboardEvent): void {
    if (event.metaKey || event.ctrlKey || event.altKey || isComposing(event)) return;
    if (!foreground() || !isForMap(event)) return;
    if (event.code === 'Comma' || event.key === ',') playback.stepSentence(-1);
    else if (event.code === 'Period' || event.key === '.') playback.stepSentence(1);
  }
  onMount(() => window.addEventListener('keydown', stepByKey, true));
  onCleanup(() => window.removeEventListener('keydown', stepByKey, true));

  return (
    <div class="playback-subtitle-slot" style={{ 'min-height': `${height()}px` }}>
      <IconButton class="playback-step" label="上一句（键盘 ,）" onClick={() => playback.stepSentence(-1)}>
        <ChevronLeft size={20} />
      </IconButton>
      <Show when={text()}>
        <p ref={line} class="playback-subtitle">
          {text()}
        </p>
      </Show>
      <IconButton class="playback-step" label="下一句（键盘 .）" onClick={() => playback.stepSentence(1)}>
        <ChevronRight size={20} />
      </IconButton>
    </div>
  );
}
