import { createMemo, createSignal, For } from 'solid-js';
import { turnSegmentRanges } from '../../../../shared/playback/position.ts';
import type { PlaybackController } from '../controller.ts';
import { partBefore, pressedSentence, sentenceAt } from './seek.ts';

/** A press that moves less than this is a click. */
const SEEK_DRAG_THRESHOLD_PX = 4;
/** With so many chapters, their dividers get thin. */
const THIN_SEEK_DIVIDER_CHAPTERS = 32;

interface SeekTrackProps {
  playback: PlaybackController;
  onDragging: (dragging: boolean) => void;
}

/** The whole lecture as a line: its chapters, how much has sound, how much is over, and a thumb to go elsewhere. */
export function SeekTrack(props: SeekTrackProps) {
  let track!: HTMLDivElement;
  let press: { x: number; moved: boolean } | null = null;
  const { steps, segmentTotal, voiceCursor, voiceTotal, voiceReadyTo, seekTo } = props.playback;
  const chapters = createMemo(() => turnSegmentRanges(steps()));
  const [target, setTarget] = createSignal<number | null>(null);
  const shown = () => target() ?? voiceCursor();
  const voiced = () => (voiceTotal() > 0 ? voiceReadyTo() : 0);
  const under = (event: PointerEvent) =>
    sentenceAt(event.clientX, track.getBoundingClientRect(), segmentTotal());

  function begin(event: PointerEvent): void {
    track.setPointerCapture(event.pointerId);
    press = { x: event.clientX, moved: false };
    setTarget(pressedSentence(under(event), voiceCursor(), chapters()));
    props.onDragging(true);
  }

  function move(event: PointerEvent): void {
    if (!press) return;
    press.moved ||= Math.abs(event.clientX - press.x) >= SEEK_DRAG_THRESHOLD_PX;
    if (press.moved) setTarget(under(event));
  }

  function end(): number | null {
    const chosen = target();
    press = null;
    setTarget(null);
    props.onDragging(false);
    return chosen;
  }

  function release(): void {
    if (!press) return;
    const chosen = end();
    if (chosen !== null && chosen !== voiceCursor()) seekTo(chosen);
  }

  return (
    <div
      class="playback-seek"
      title="点一格跳到那一页的第一句；正在讲这一页时，点哪儿就从哪儿念。按住拖可以停在任意一句"
      onPointerDown={begin}
      onPointerMove={move}
      onPointerUp={release}
      onPointerCancel={end}
    >
      <div
        ref={track}
        class="playback-seek-track"
        style={{ '--seek-div': chapters().length >= THIN_SEEK_DIVIDER_CHAPTERS ? '1px' : '3px' }}
      >
        <For each={chapters()}>
          {(chapter) => (
            <div class="playback-chapter" style={{ 'flex-grow': chapter.count }} title={chapter.title}>
              <span class="playback-chapter-voice" style={{ width: `${partBefore(voiced(), chapter)}%` }} />
              <span class="playback-chapter-played" style={{ width: `${partBefore(shown(), chapter)}%` }} />
            </div>
          )}
        </For>
        <span class="playback-seek-thumb" style={{ left: `${(shown() / segmentTotal()) * 100}%` }} />
      </div>
    </div>
  );
}
