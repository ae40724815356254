import './call.css';
import PhoneOff from 'lucide-solid/icons/phone-off';
import { createSignal, For, Index, type JSX, Match, onCleanup, Show, Switch } from 'solid-js';
import { ErrorLine } from '../../ui/ErrorLine.tsx';
import type { VoiceCall } from './voiceCall.ts';
import { CALL_BAND_PATH, CALL_FLOW_HEIGHT, CALL_FLOW_WIDTH, CALL_WAVE_LAYERS } from './waves.ts';

const CALL_STATE_TEXTS = {
  listening: '在听你说',
  thinking: '它在想',
  speaking: '它在说，你开口就能接',
  paused: '它停住了',
};

/** Stands in the place of the composer while a call is active. */
export function VoiceCallBar(props: { call: VoiceCall }) {
  return (
    <div class="call">
      <Show when={!props.call.failed()} fallback={<FailedCall call={props.call} />}>
        <div class="call-bar">
          <span class="call-state" aria-live="polite">
            {CALL_STATE_TEXTS[props.call.state()]}
          </span>
          <Switch>
            <Match when={props.call.state() === 'listening'}>
              <LevelWave level={props.call.level()} />
            </Match>
            <Match when={props.call.state() === 'thinking'}>
              <ThinkingWaves />
            </Match>
            <Match when={props.call.state() === 'speaking'}>
              <SpeakingBand />
            </Match>
            <Match when={props.call.state() === 'paused'}>
              <button type="button" class="btn call-resume" onClick={() => props.call.resume()}>
                接着说
              </button>
            </Match>
          </Switch>
          <button
            type="button"
            class="call-end"
            title="结束通话，聊过的话都留在记录里"
            aria-label="挂断"
            onClick={() => props.call.end()}
          >
            <PhoneOff size={16} />
          </button>
        </div>
        <ErrorLine text={props.call.error()} />
      </Show>
    </div>
  );
}

function FailedCall(props: { call: VoiceCall }) {
  return (
    <div class="call-failed" role="alert">
      <strong>没开起来</strong>
      <p>{props.call.error()}</p>
      <div class="call-choices">
        <button type="button" class="btn btn-secondary" onClick={() => props.call.end()}>
          挂断
        </button>
        <button type="button" class="btn btn-primary" onClick={() => props.call.start()}>
          重打一次
        </button>
      </div>
    </div>
  );
}

const LEVEL_BAR_COUNT = 32;
const LEVEL_SAMPLE_MS = 90;
/** Fills a bar. */
const LEVEL_FULL_SCALE = 0.2;
const LEVEL_BAR_MIN_PERCENT = 8;

/** How loud the user has been in the last seconds. */
function LevelWave(props: { level: number }) {
  const [levels, setLevels] = createSignal<number[]>(new Array(LEVEL_BAR_COUNT).fill(0));
  const timer = setInterval(() => setLevels([...levels().slice(1), props.level]), LEVEL_SAMPLE_MS);
  onCleanup(() => clearInterval(timer));
  const height = (level: number) =>
    LEVEL_BAR_MIN_PERCENT + Math.min(1, level / LEVEL_FULL_SCALE) * (100 - LEVEL_BAR_MIN_PERCENT);
  return (
    <div class="call-levels" aria-hidden="true">
      <Index each={levels()}>{(level) => <i style={{ height: `${height(level())}%` }} />}</Index>
    </div>
  );
}

function ThinkingWaves() {
  return (
    <Flow>
      <For each={CALL_WAVE_LAYERS}>
        {({ path, duration, opacity }) => (
          <path class="call-curve" d={path} opacity={opacity} style={{ 'animation-duration': duration }} />
        )}
      </For>
    </Flow>
  );
}

function SpeakingBand() {
  return (
    <Flow>
      <path class="call-band" d={CALL_BAND_PATH} />
    </Flow>
  );
}

function Flow(props: { children: JSX.Element }) {
  const viewBox = `0 0 ${CALL_FLOW_WIDTH} ${CALL_FLOW_HEIGHT}`;
  return (
    <svg class="call-flow" viewBox={viewBox} preserveAspectRatio="none" aria-hidden="true">
      {props.children}
    </svg>
  );
}
