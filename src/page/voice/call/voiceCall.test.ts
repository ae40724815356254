import { createRoot } from 'solid-js';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createRecognition, installMicrophone } from '../hearing.fixture.ts';
import type { CallPartner } from './turnTaking.ts';
import { createVoiceCall, type VoiceCall } from './voiceCall.ts';

let microphone: ReturnType<typeof installMicrophone>;
let recognition: ReturnType<typeof createRecognition>;
let tts: { ready: boolean };
let partner: { reply: ReturnType<typeof vi.fn<CallPartner['reply']>> };
let call: VoiceCall;
let leave: () => void;
/** What was played, oldest first. */
let heard: string[];
let said: string;

beforeEach(() => {
  vi.useFakeTimers();
  microphone = installMicrophone();
  recognition = createRecognition();
  tts = { ready: true };
  vi.stubGlobal('desktopAPI', {
    asr: recognition.asr,
    tts: { getConfig: async () => tts, audioSrc: async (text: string) => ({ src: `/tts/${text}` }) },
    web: { getAccessInfo: async () => ({ port: 1 }) },
  });
  heard = [];
  said = '';
  vi.spyOn(HTMLMediaElement.prototype, 'pause').mockImplementation(() => {});
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockImplementation(async function (this: HTMLMediaElement) {
    if (this.src.startsWith('http')) heard.push(decodeURI(this.src).split('/tts/')[1]!);
  });
  partner = { reply: vi.fn(async () => '**先看**叶子。再看根！') };
  createRoot((dispose) => {
    leave = dispose;
    call = createVoiceCall({ agentId: () => 3, reply: (text) => partner.reply(text) });
  });
});
afterEach(() => {
  leave();
  expect([microphone.isOn(), document.querySelector('audio'), vi.getTimerCount()]).toEqual([false, null, 0]);
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

const start = async () => {
  call.start();
  await vi.advanceTimersByTimeAsync(0);
};
const endSound = async () => {
  document.querySelector('audio')!.dispatchEvent(new Event('ended'));
  await vi.advanceTimersByTimeAsync(0);
};
/** All that a stream has understood comes with each of its results. */
const say = async (text: string) => {
  await microphone.speak(1);
  said += text;
  recognition.understand(said);
};
/** Says something and waits for the answer to begin. */
const ask = async (text: string) => {
  await say(text);
  await microphone.keepQuiet(2.1);
};

it('answers aloud after two seconds of quiet, stops when talked over, and goes on after a mere noise', async () => {
  await start();
  await microphone.speak(1);
  recognition.understand('', '叶子为什么');
  await say('叶子为什么是绿的？');
  await microphone.keepQuiet(1.8);
  expect([call.state(), call.hisLine()]).toEqual(['listening', '叶子为什么是绿的？']);
  expect(partner.reply).not.toHaveBeenCalled();
  await microphone.keepQuiet(0.3);
  expect(partner.reply.mock.calls).toEqual([['叶子为什么是绿的？']]);
  expect([call.state(), call.hisLine()]).toEqual(['speaking', '']);
  await endSound();
  expect(heard).toEqual(['先看叶子。', '再看根！']);

  for (let times = 1; times <= 2; times++) {
    await microphone.speak(0.1);
    expect(call.state()).toBe('speaking');
    await microphone.speak(0.1);
    expect(call.state()).toBe('listening');
    await microphone.keepQuiet(1.8);
    expect(call.state()).toBe('listening');
    await microphone.keepQuiet(0.3);
    expect(call.state()).toBe('speaking');
  }
  expect(heard).toEqual(['先看叶子。', '再看根！', '再看根！', '再看根！']);
  // Who breaks in for the third time doesn't want to hear the rest.
  await microphone.speak(0.2);
  await microphone.keepQuiet(5);
  expect([call.state(), heard.length]).toEqual(['listening', 4]);

  await ask('那根呢？');
  expect(partner.reply).toHaveBeenLastCalledWith('那根呢？');
  await endSound();
  await endSound();
  expect(call.state()).toBe('listening');
  call.end();
  expect(call.active()).toBe(false);
});

it('answers what was said meanwhile after its answer, or after a noise has broken into that', async () => {
  let answer!: (text: string) => void;
  partner.reply.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  await start();
  await ask('为什么？');
  await ask('我是说叶子。');
  expect([call.state(), partner.reply.mock.calls.length]).toEqual(['thinking', 1]);
  answer('因为光。');
  await microphone.keepQuiet(0.1);
  expect(heard).toEqual(['因为光。']);
  await microphone.speak(0.2);
  await microphone.keepQuiet(2.1);
  expect(partner.reply).toHaveBeenLastCalledWith('我是说叶子。');
  expect(heard).toEqual(['因为光。', '先看叶子。']);
});

it('waits with its answer while something outside the page has paused it', async () => {
  await start();
  await ask('为什么？');
  const sound = document.querySelector('audio')!;
  sound.dispatchEvent(new Event('pause'));
  expect(call.state()).toBe('paused');
  await microphone.speak(1);
  await microphone.keepQuiet(5);
  expect([call.state(), heard]).toEqual(['paused', ['先看叶子。']]);
  call.resume();
  expect([call.state(), heard.length]).toEqual(['speaking', 2]);
});

it('outlives a broken stream, and a second one with every word', async () => {
  const { asr, understand, breakStream } = recognition;
  await start();
  await say('第一句');
  breakStream();
  said = '';
  await ask('第二句。');
  await endSound();
  await endSound();
  expect(partner.reply.mock.calls).toEqual([['第二句。']]);

  await microphone.speak(1);
  understand('第二句。', '第三句');
  breakStream();
  await microphone.keepQuiet(2.1);
  expect(partner.reply).toHaveBeenLastCalledWith('第三句');
  await endSound();
  await endSound();
  asr.transcribe.mockResolvedValueOnce('第四句');
  await microphone.speak(1);
  await microphone.keepQuiet(2.5);
  expect(partner.reply).toHaveBeenLastCalledWith('第四句');
  expect(asr.streamOpen).toHaveBeenCalledTimes(2);
});

it('hangs up whatever it is doing, also when another call begins', async () => {
  let answer!: (text: string) => void;
  partner.reply.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  await start();
  await ask('为什么？');
  const other = createRoot(() =>
    createVoiceCall({ greeting: () => '你好。', agentId: () => null, reply: async () => '' }),
  );
  other.start();
  await vi.advanceTimersByTimeAsync(0);
  expect([call.active(), other.active(), other.state()]).toEqual([false, true, 'speaking']);
  answer('太晚了。');
  await vi.advanceTimersByTimeAsync(0);
  other.end();
  expect([heard, call.error()]).toEqual([['你好。'], '']);
});

it.each([
  ['an answer', async () => '太晚了。'],
  ['a failure', () => Promise.reject(new Error('太晚了'))],
])('shows nothing of %s that comes when the next call has begun', async (_, reply) => {
  let settle!: () => void;
  partner.reply.mockReturnValueOnce(new Promise<void>((resolve) => (settle = resolve)).then(reply));
  await start();
  await ask('为什么？');
  call.end();
  await start();
  settle();
  await microphone.keepQuiet(1);
  expect([call.state(), call.aiLine(), call.error(), heard]).toEqual(['listening', '', '', []]);
});

it('says what a call lacks, and can be tried again', async () => {
  tts.ready = false;
  await start();
  expect([call.active(), call.failed(), call.error()]).toEqual([
    true,
    true,
    expect.stringContaining('念不出声音'),
  ]);
  tts.ready = true;
  recognition.asr.streamOpen.mockRejectedValue(new Error());
  recognition.asr.transcribe.mockRejectedValue(new Error());
  await start();
  expect([call.failed(), call.error()]).toEqual([false, '']);
  await microphone.speak(1);
  await microphone.keepQuiet(1);
  expect([call.failed(), call.error()]).toEqual([false, '这一句没听清，再说一遍。']);
  await microphone.speak(1);
  await microphone.keepQuiet(1);
  expect([call.failed(), call.error()]).toEqual([true, expect.stringContaining('这条通话听不了')]);
});
