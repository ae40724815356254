import LocateFixed from 'lucide-solid/icons/locate-fixed';
import Pause from 'lucide-solid/icons/pause';
import Play from 'lucide-solid/icons/play';
import SkipBack from 'lucide-solid/icons/skip-back';
import SkipForward from 'lucide-solid/icons/skip-forward';
import Square from 'lucide-solid/icons/square';
import { createSignal, For, onCleanup, onMount, Show } from 'solid-js';
import { IconButton } from '../../../ui/IconButton.tsx';
import { createSeen } from '../../../ui/seen.ts';
import type { LectureScope } from '../controller.ts';
import { LOCATE_SHOW_MESSAGE_EVENT } from '../locateEvent.ts';
import { PLAYBACK_RATES } from '../preferences.ts';
import { SeekTrack } from './SeekTrack.tsx';

const PLAYBACK_BAR_IDLE_MS = 2600;
const PLAYBACK_ACTIVITY_EVENTS = ['pointermove', 'pointerdown', 'wheel', 'keydown'];

/** The lecture in the user's hand. While it goes on by itself the bar fades out. */
export function PlaybackBar(props: { ws: LectureScope }) {
  const { playback, mm } = props.ws;
  const { isPlaying, voice, autoPlay, notice, loading, stepIndex, steps } = playback;
  const [dragging, setDragging] = createSignal(false);
  const resting = createResting();
  const goesOn = () => voice() && autoPlay() && isPlaying() && !notice() && !loading();
  const isIdle = () => resting() && goesOn() && !dragging();
  // The tap that brings it back presses nothing, and neither does a second one at once.
  const isSeen = createSeen(() => !isIdle());

  function locate(): void {
    playback.refocus();
    const mindmapId = mm.mindmapState.mindmap?.id ?? null;
    window.dispatchEvent(new CustomEvent(LOCATE_SHOW_MESSAGE_EVENT, { detail: { mindmapId } }));
  }

  return (
    <div class="playback-bar floating" classList={{ 'playback-bar-idle': isIdle(), unseen: !isSeen() }}>
      <SeekTrack playback={playback} onDragging={setDragging} />
      <div class="playback-controls">
        <div>
          <IconButton
            class="playback-btn"
            label="上一个节点"
            disabled={stepIndex() === 0}
            onClick={playback.prev}
          >
            <SkipBack size={17} />
          </IconButton>
          <Show when={voice()}>
            <IconButton
              class="playback-btn playback-btn-primary"
              label={isPlaying() ? '暂停讲解' : '继续讲解'}
              onClick={playback.toggle}
            >
              <Show when={isPlaying()} fallback={<Play size={18} />}>
                <Pause size={18} />
              </Show>
              <Show when={loading()}>
                <span class="playback-loading" role="status" aria-label="这一句的声音马上就来" />
              </Show>
            </IconButton>
          </Show>
          <IconButton
            class="playback-btn"
            label="下一个节点"
            disabled={stepIndex() === steps().length - 1}
            onClick={playback.next}
          >
            <SkipForward size={17} />
          </IconButton>
          <IconButton
            class="playback-btn"
            label="聚焦到正在讲的这一页；聊天窗开着时还会跳到那条消息"
            onClick={locate}
          >
            <LocateFixed size={17} />
          </IconButton>
          <IconButton class="playback-btn" label="结束讲解" onClick={playback.stop}>
            <Square size={15} />
          </IconButton>
        </div>
        <div>
          <Switch
            on={voice()}
            label="朗读"
            title={voice() ? '关闭语音朗读' : '打开语音朗读'}
            onToggle={() => void playback.toggleVoice()}
          />
          <Show when={voice()} fallback={<span class="playback-silent">关着，用字幕左右的键逐句翻</span>}>
            <Switch
              on={autoPlay()}
              label={autoPlay() ? '自动播放' : '手动播放'}
              title={
                autoPlay()
                  ? '关闭自动播放：每句念完停住，用字幕左右的键逐句翻'
                  : '打开自动播放：一句念完自动接下一句'
              }
              onToggle={playback.toggleAutoPlay}
            />
            <select
              class="playback-rate"
              title="倍速"
              value={playback.rate()}
              onChange={(event) => playback.setRate(Number(event.currentTarget.value))}
            >
              <For each={PLAYBACK_RATES}>{(rate) => <option value={rate}>{rate}×</option>}</For>
            </select>
          </Show>
        </div>
      </div>
      <Show when={notice()}>
        <p class="playback-notice" role="status">
          {notice()}
        </p>
      </Show>
    </div>
  );
}

interface SwitchProps {
  on: boolean;
  label: string;
  title: string;
  onToggle: () => void;
}

function Switch(props: SwitchProps) {
  return (
    <button
      type="button"
      class="playback-switch"
      classList={{ 'playback-switch-on': props.on }}
      aria-pressed={props.on}
      title={props.title}
      onClick={() => props.onToggle()}
    >
      <span class="playback-switch-knob" />
      {props.label}
    </button>
  );
}

/** Whether the user has not moved a hand for a while, anywhere on the page. */
function createResting() {
  const [resting, setResting] = createSignal(false);
  let timer: ReturnType<typeof setTimeout>;
  const wake = () => {
    setResting(false);
    clearTimeout(timer);
    timer = setTimeout(setResting, PLAYBACK_BAR_IDLE_MS, true);
  };
  const options = { capture: true, passive: true };
  onMount(() => {
    wake();
    for (const type of PLAYBACK_ACTIVITY_EVENTS) document.addEventListener(type, wake, options);
  });
  onCleanup(() => {
    clearTimeout(timer);
    for (const type of PLAYBACK_ACTIVITY_EVENTS) document.removeEventListener(type, wake, options);
  });
  return resting;
}
