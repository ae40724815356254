/** The computer's or phone's microphone, as speech recognition wants it. */
import blocks from './microphoneBlocks.js?raw';
import { ASR_SAMPLE_RATE, peakAmplitude, resampleLinear, SILENT_PEAK } from './samples.ts';

/** After the speaker has fallen silent. */
const SILENCE_STOP_SECONDS = 2;

const NOT_ALLOWED = '没拿到麦克风权限，在系统设置里允许一次就好。先用键盘打字也行。';

/** A page that came over plain HTTP from another computer has no media devices at all. */
const isOpenable = () => navigator.mediaDevices !== undefined;
const NOT_OPENABLE =
  '从这个地址打开的页面用不了麦克风：在电脑的标题栏点「局域网访问」，扫「手机打电话用这个地址」下面的码，换那个地址打开。打字也行。';

type OnChunk = (samples: Float32Array, peak: number) => void;

export interface MicrophoneCapture {
  /** Everything heard from now on, at the rate of recognition. */
  onChunk: (callback: OnChunk) => void;
  /** Whether there was any sound but silence. */
  heard: () => boolean;
  /** The number of chunks so far; none at all means that the microphone gives nothing. */
  frames: () => number;
  stop: () => void;
  /** Stopped, fallen silent after speech, or the microphone has gone. */
  halted: Promise<void>;
}

interface CaptureOptions {
  /** Takes what the page itself plays out of the sound. */
  echoCancellation?: boolean;
  /** Goes on through silence. */
  continuous?: boolean;
}

/** Fails with a message for the user; the failure has the name of the browser's own one. */
export async function openMicrophoneCapture({
  echoCancellation = false,
  continuous = false,
}: CaptureOptions = {}): Promise<MicrophoneCapture> {
  const microphone = await askForMicrophone(echoCancellation);
  const tracks = microphone.getTracks();
  const release = () => {
    for (const track of tracks) track.stop();
  };
  const { context, recorder } = await openRecorder(microphone).catch(() => {
    release();
    throw new Error('这台机器的浏览器不放录音，用键盘打字就行。');
  });

  const callbacks: OnChunk[] = [];
  let frames = 0;
  let heard = false;
  let quiet = 0;
  let halt = () => {};
  const halted = new Promise<void>((resolve) => {
    halt = () => {
      recorder.port.onmessage = null;
      release();
      context.close().catch(() => {});
      resolve();
    };
  });
  recorder.port.onmessage = ({ data }: MessageEvent<Float32Array>) => {
    const samples = resampleLinear(data, context.sampleRate, ASR_SAMPLE_RATE);
    const peak = peakAmplitude(samples);
    const isSilent = peak < SILENT_PEAK;
    frames++;
    heard ||= !isSilent;
    quiet = isSilent ? quiet + samples.length : 0;
    for (const callback of callbacks) callback(samples, peak);
    if (!continuous && heard && quiet >= SILENCE_STOP_SECONDS * ASR_SAMPLE_RATE) halt();
  };
  // Unplugged, or taken by a phone call.
  for (const track of tracks) track.addEventListener('ended', halt);

  return {
    onChunk: (callback) => void callbacks.push(callback),
    heard: () => heard,
    frames: () => frames,
    stop: halt,
    halted,
  };
}

async function openRecorder(microphone: MediaStream) {
  const context = new AudioContext();
  const url = URL.createObjectURL(new Blob([blocks], { type: 'text/javascript' }));
  await context.audioWorklet.addModule(url).finally(() => URL.revokeObjectURL(url));
  const recorder = new AudioWorkletNode(context, 'microphone-blocks');
  // Only what leads to the speakers runs; they get silence from it.
  context.createMediaStreamSource(microphone).connect(recorder).connect(context.destination);
  context.resume().catch(() => {});
  return { context, recorder };
}

async function askForMicrophone(echoCancellation: boolean): Promise<MediaStream> {
  const audio = { channelCount: 1, echoCancellation, noiseSuppression: false, autoGainControl: false };
  const ask = (device = {}) => navigator.mediaDevices.getUserMedia({ audio: { ...audio, ...device } });
  try {
    const id = await pickMicrophone();
    const chosen = id ? await ask({ deviceId: { exact: id } }).catch(() => null) : null;
    return chosen ?? (await ask());
  } catch (error) {
    throw microphoneFailure(error);
  }
}

/** The one that the system prefers, by its own name, since "default" may be a line that nobody speaks into. */
async function pickMicrophone(): Promise<string | null> {
  const inputs = await audioInputs();
  const real = inputs.filter(({ deviceId }) => !['', 'default', 'communications'].includes(deviceId));
  // Its name stands after a word such as "Default - ", in the browser's language.
  const preferred = inputs.find(({ deviceId }) => deviceId === 'default')?.label.trim();
  const named = real.find(({ label }) => label.trim() && preferred?.endsWith(label.trim()));
  return (named ?? real[0])?.deviceId ?? null;
}

async function audioInputs(): Promise<MediaDeviceInfo[]> {
  const devices = await navigator.mediaDevices.enumerateDevices();
  return devices.filter(({ kind }) => kind === 'audioinput');
}

function microphoneFailure(cause: unknown): Error {
  const { name } = cause as Error;
  const messages: Record<string, string> = {
    NotAllowedError: NOT_ALLOWED,
    SecurityError: NOT_ALLOWED,
    NotFoundError: '这台机器没找到麦克风，用键盘打字就行。',
  };
  const known = isOpenable() ? messages[name] : NOT_OPENABLE;
  const failure = new Error(known ?? '麦克风开不起来，用键盘打字就行。');
  failure.name = name;
  return failure;
}

/** -1 when the browser doesn't tell. */
export async function countAudioInputs(): Promise<number> {
  try {
    return (await audioInputs()).length;
  } catch {
    return -1;
  }
}

/** Why no call can be held at all, as far as the page's address and the number of microphones tell. */
export async function missingMicrophoneText(): Promise<string> {
  if (!isOpenable()) return NOT_OPENABLE;
  return (await countAudioInputs()) === 0 ? micFailureText(0, 0) : '';
}

/** Why nothing was heard, as far as the numbers of microphones and of captured chunks tell. */
export function micFailureText(inputs: number, frames: number): string {
  if (inputs === 0) {
    return '这台机器没有可用的麦克风。接一个，在「系统设置 → 声音 → 输入」里选中它；打字也行。';
  }
  return frames > 0
    ? '录进来的是静音：这颗麦克风没出信号。蓝牙耳机先戴进耳朵，或在「系统设置 → 声音 → 输入」换一颗；打字也行。'
    : '这一句一帧声音都没采到。再按一次「说一句」，等按钮变成「说完这一句，再按一次」再开口；打字也行。';
}
