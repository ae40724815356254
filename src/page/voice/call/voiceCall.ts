/** A hands-free talk: opens the microphone and its recognition, and lets the two sides take turns until one hangs up. */
import { batch, createSignal, onCleanup } from 'solid-js';
import { latest } from '../../ui/latest.ts';
import { cleanChannelError } from '../../ui/text.ts';
import { missingMicrophoneText, openMicrophoneCapture } from '../microphone.ts';
import { stopNarrationAudio } from '../narrationAudio.ts';
import { recognizeSpeech } from '../recognizeSpeech.ts';
import { ASR_SAMPLE_RATE } from '../samples.ts';
import { type CallPartner, createTurnTaking } from './turnTaking.ts';

const NO_VOICE = '念不出声音：在「设置 → 语音朗读」里配好一家，再打电话。打字聊天不受影响。';
const NO_RECOGNITION =
  '这条通话听不了：在「设置 → 语音朗读」里填上阿里云或豆包的密钥，再打电话。打字聊不受影响。';
const NO_PERMISSION =
  '这个应用还不许用麦克风：在「系统设置 → 隐私与安全性 → 麦克风」里勾上 Quorvantile，回来挂断再打一次。';
const NO_MICROPHONE = '麦克风开不起来：挂断再打一次；不行就先用打字聊。';
const NO_CALL = '这条通话开不起来：挂断再打一次；不行就先用打字聊。';

/** In a row. */
const RECOGNITION_FAILURE_LIMIT = 2;

/** The page holds one call at a time. */
let endActiveCall: (() => void) | null = null;

export type VoiceCall = ReturnType<typeof createVoiceCall>;

export function createVoiceCall(partner: CallPartner) {
  const { begin, listen, hear, understand, end: endTalk, setError, ...talk } = createTurnTaking(partner);
  const [active, setActive] = createSignal(false);
  const [failed, setFailed] = createSignal(false);
  const [level, setLevel] = createSignal(0);
  const call = latest();
  let release = () => {};

  function hangUp(): void {
    call.end();
    release();
    release = () => {};
    endTalk();
    setLevel(0);
  }

  function end(): void {
    batch(() => {
      hangUp();
      setFailed(false);
      setActive(false);
    });
    if (endActiveCall === end) endActiveCall = null;
  }
  onCleanup(end);

  /** The call stays in sight with what went wrong. */
  function fail(message: string): void {
    batch(() => {
      hangUp();
      setFailed(true);
      setError(message);
    });
  }

  async function connect(isCurrent: () => boolean): Promise<void> {
    const { ready } = await desktopAPI.tts.getConfig();
    if (!isCurrent()) return;
    if (!ready) return fail(NO_VOICE);
    const capture = await openMicrophoneCapture({ echoCancellation: true, continuous: true }).catch(
      async (error: Error) => {
        const message = await microphoneComplaint(error);
        if (isCurrent()) fail(message);
      },
    );
    if (!capture) return;
    if (!isCurrent()) return capture.stop();

    let failures = 0;
    const recognition = recognizeSpeech(
      capture,
      {
        onText(committed, partial) {
          failures = 0;
          understand(committed, partial);
        },
        onMissed(error) {
          failures = error ? failures + 1 : 0;
          // The user would wait for an answer to what nobody has heard.
          if (error) setError(cleanChannelError(error, '这一句没听清，再说一遍。'));
          if (failures === RECOGNITION_FAILURE_LIMIT) fail(NO_RECOGNITION);
        },
      },
      1,
    );
    capture.onChunk((samples, peak) => {
      setLevel(peak);
      hear(peak, (samples.length / ASR_SAMPLE_RATE) * 1000);
    });
    release = () => {
      recognition.close();
      capture.stop();
    };
    void capture.halted.then(() => isCurrent() && fail(NO_MICROPHONE));
    listen();
  }

  return {
    ...talk,
    active,
    failed,
    /** How loud the user is, from 0 to 1. */
    level,
    /** To be called by a click, without which browsers play no sound. */
    start(): void {
      if (active() && !failed()) return;
      end();
      endActiveCall?.();
      endActiveCall = end;
      begin();
      stopNarrationAudio();
      setActive(true);
      const isCurrent = call.follow();
      connect(isCurrent).catch(() => isCurrent() && fail(NO_CALL));
    },
    end,
  };
}

async function microphoneComplaint({ name }: Error): Promise<string> {
  if (name === 'NotAllowedError' || name === 'SecurityError') return NO_PERMISSION;
  return (await missingMicrophoneText()) || NO_MICROPHONE;
}
