import { createRoot, createSignal } from 'solid-js';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { parseWav } from '../../shared/wav.ts';
import { createRecognition, installMicrophone } from './hearing.fixture.ts';
import { useVoiceInput } from './useVoiceInput.ts';

const [draft, setDraft] = createSignal('');
let microphone: ReturnType<typeof installMicrophone>;
let recognition: ReturnType<typeof createRecognition>;
let voice: ReturnType<typeof useVoiceInput>;
let leave: () => void;
/** Asked with empty sound. */
let checkKeys: () => Promise<string>;

beforeEach(() => {
  vi.useFakeTimers();
  microphone = installMicrophone();
  recognition = createRecognition();
  checkKeys = async () => '';
  const transcribe = (wav: Uint8Array) => (wav.length === 0 ? checkKeys() : recognition.asr.transcribe(wav));
  vi.stubGlobal('desktopAPI', { asr: { ...recognition.asr, transcribe } });
  setDraft('');
  createRoot((dispose) => {
    leave = dispose;
    voice = useVoiceInput({ readDraft: draft, writeDraft: setDraft });
  });
});
afterEach(() => {
  leave();
  expect(microphone.isOn()).toBe(false);
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const press = async () => {
  voice.toggle();
  await vi.advanceTimersByTimeAsync(0);
};
const state = () => [voice.recording(), voice.listening(), voice.error()];
const IDLE = [false, false, ''];
const withoutStreams = () => recognition.asr.streamOpen.mockRejectedValue(new Error('没有流式语音识别接口'));

/** Answers each utterance with the seconds of speech in it. */
const countSeconds = async (wav: Uint8Array) => `${(parseWav(wav)!.pcm.length / 32_000).toFixed(1)}秒。`;

it('shows what is being said at the end of the draft, until two seconds of quiet', async () => {
  const { asr, understand } = recognition;
  setDraft('Why is');
  await press();
  await microphone.speak(1);
  understand('', 'chlorofil');
  expect(draft()).toBe('Why is chlorofil');
  understand('chlorophyll ', 'green');
  understand('别的页面', '', { id: 'another' });
  expect(draft()).toBe('Why is chlorophyll green');

  asr.streamFinish.mockResolvedValue('chlorophyll green?');
  await microphone.keepQuiet(1.9);
  expect(state()).toEqual([true, false, '']);
  await microphone.keepQuiet(0.1);
  expect(state()).toEqual(IDLE);
  expect(draft()).toBe('Why is chlorophyll green?');
});

it('keeps what is typed while somebody speaks', async () => {
  const { understand } = recognition;
  await press();
  await microphone.speak(1);
  understand('', '光合');
  setDraft('关于光合（第三章）');
  understand('', '光合作用');
  understand('', '光和作用');
  understand('光和作用。', '为什么');
  expect(draft()).toBe('关于光合（第三章）作用。为什么');
});

it('goes on utterance by utterance when there is no stream, with the first word whole', async () => {
  const { asr } = recognition;
  withoutStreams().mockImplementation(async () => {
    await new Promise((resolve) => setTimeout(resolve, 500));
    throw new Error();
  });
  asr.transcribe.mockImplementation(countSeconds);
  await press();
  await microphone.speak(1);
  await microphone.keepQuiet(1);
  expect(draft()).toBe('1.4秒。');
  asr.transcribe.mockRejectedValueOnce(new Error()).mockImplementationOnce(countSeconds);
  await microphone.speak(2);
  await press();
  expect(draft()).toBe('1.4秒。2.0秒。');
  expect(state()).toEqual(IDLE);
});

it('recognises by utterance what a broken stream has not been sent', async () => {
  const { asr, understand, breakStream } = recognition;
  asr.transcribe.mockImplementation(countSeconds);
  await press();
  await microphone.speak(1);
  understand('', '光合作用');
  // The connection stands still, so that the rest of the sentence waits.
  asr.streamPush.mockReturnValue(new Promise(() => {}));
  await microphone.speak(1);
  const sent = asr.streamPush.mock.calls.reduce((sum, [, pcm]) => sum + pcm.length / 32_000, 0);
  breakStream();
  await microphone.speak(1);
  await press();
  expect(draft()).toBe(`光合作用${(3 - sent).toFixed(1)}秒。`);
});

it('counts the sentences that are missing', async () => {
  withoutStreams();
  recognition.asr.transcribe.mockImplementationOnce(countSeconds);
  await press();
  await microphone.speak(1);
  await microphone.keepQuiet(1);
  await microphone.speak(1);
  await press();
  expect(draft()).toBe('1.4秒。');
  expect(voice.error()).toBe('有 1 句没进框。再说一遍那几句，或者打字补上。');
});

it('drops what is still being recognised when the text box is left', async () => {
  withoutStreams();
  let answer!: (text: string) => void;
  recognition.asr.transcribe.mockReturnValue(new Promise((resolve) => (answer = resolve)));
  await press();
  await microphone.speak(1);
  await press();
  expect(state()).toEqual([false, true, '']);
  voice.finish();
  await press();
  answer('太晚了');
  await microphone.speak(0.1);
  expect(draft()).toBe('');
  expect(state()).toEqual([true, false, '']);
});

it('says at once that there are no keys', async () => {
  checkKeys = () => Promise.reject(new Error('语音识别还没配好'));
  await press();
  expect(state()).toEqual([false, false, '语音识别还没配好']);
});

it('no longer complains once it understands again', async () => {
  withoutStreams();
  const { transcribe } = recognition.asr;
  const offline = async () => Promise.reject(new Error('连不上'));
  transcribe.mockImplementationOnce(offline).mockImplementationOnce(offline).mockImplementation(countSeconds);
  await press();
  await microphone.speak(1);
  await microphone.keepQuiet(1);
  expect(voice.error()).toBe('连不上');
  await microphone.speak(1);
  await microphone.keepQuiet(1);
  expect(state()).toEqual([true, false, '']);
});

it.each([
  ['nothing was understood', async () => '', '这句没认出来。离麦克风近一点再说一遍，或者打字。'],
  ['the service is gone', async () => Promise.reject(new Error('连不上')), '连不上'],
])('says when %s', async (_, transcribe, message) => {
  withoutStreams();
  recognition.asr.transcribe.mockImplementation(transcribe);
  await press();
  await microphone.speak(1);
  await microphone.keepQuiet(2);
  expect(state()).toEqual([false, false, message]);
});

it('takes the microphone that the system prefers, whatever language the browser speaks', async () => {
  const device = (deviceId: string, label: string) => ({ kind: 'audioinput', deviceId, label });
  const { mediaDevices } = navigator;
  const getUserMedia = vi.fn(mediaDevices.getUserMedia);
  const devices = [
    device('default', '默认 - 耳机 (蓝牙)'),
    device('a', '内置麦克风'),
    device('b', '耳机 (蓝牙)'),
  ];
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia, enumerateDevices: async () => devices } });
  await press();
  expect(getUserMedia.mock.calls).toMatchObject([
    [{ audio: { deviceId: { exact: 'b' }, echoCancellation: true } }],
  ]);
});

it('says why there is no microphone', async () => {
  // As on a page that came over plain HTTP from another computer.
  vi.stubGlobal('navigator', {});
  await press();
  expect(state()).toEqual([false, false, expect.stringContaining('手机打电话用这个地址')]);

  const getUserMedia = async () => Promise.reject(Object.assign(new Error(), { name: 'NotAllowedError' }));
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia, enumerateDevices: async () => [] } });
  await press();
  expect(voice.error()).toMatch('没拿到麦克风权限');
});

it('says when the microphone gives no sound', async () => {
  await press();
  await microphone.keepQuiet(5);
  expect(voice.recording()).toBe(true);
  await press();
  expect(voice.error()).toMatch('录进来的是静音');
});
