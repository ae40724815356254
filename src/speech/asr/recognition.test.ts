import { afterEach, beforeEach, expect, test } from 'vitest';
import { eventClients } from '../../base/events.ts';
import { eventually } from '../../shared/eventually.fixture.ts';
import { buildWav } from '../../shared/wav.ts';
import { useSpeechServices } from '../speechServices.fixture.ts';
import { saveTtsConfig } from '../tts/config.ts';
import { openVolcanoAsrStream } from './openVolcanoAsrStream.ts';
import type { AsrCredentials } from './provider.ts';
import { resolveAsrCredentials } from './providers.ts';
import { finishAsrStream, openAsrStream, pushAsrAudio } from './streams.ts';
import { transcribeOnce } from './transcribeOnce.ts';

const services = useSpeechServices();

/** What pages hear. */
const events: { channel: string; payload: object }[] = [];
const page = (event: string) => void events.push(JSON.parse(event));
beforeEach(() => {
  events.length = 0;
  eventClients.add(page);
});
afterEach(() => eventClients.delete(page));

/** The service's answers are remembered for each key, so every test has its own. */
let keys = 0;
const volcano = (): AsrCredentials => ({
  provider: 'volcano',
  apiKey: `key-${++keys}`,
  appId: '',
  token: '',
});
const dashscope: AsrCredentials = { provider: 'dashscope', apiKey: 'dashscope-key', appId: '', token: '' };

/** 16 kHz sound, loud enough to be speech. */
const sound = (bytes: number) => new Uint8Array(bytes).fill(0x20);
const recorded = (bytes: number) =>
  buildWav(sound(bytes), { sampleRate: 16_000, channels: 1, bitsPerSample: 16 });
const refuseAll = () => ({ status: 403, body: { error: 'bad' } });
const header = (frame: Buffer) => frame.subarray(0, 4).toString('hex');

test('an utterance goes out in slices of 200 milliseconds, the last one marked', async () => {
  const text = await transcribeOnce(volcano(), recorded(6401));
  expect(text).toBe('植。');
  const { frames } = services.speech().recognitions[0]!;
  expect(frames.map(header)).toEqual(['11101100', '11200000', '11220000']);
  expect(frames.slice(1).map((frame) => frame.length - 8)).toEqual([6400, 1]);
});

test('too long an utterance, or none, is never sent', async () => {
  const long = recorded(61 * 32_000);
  await expect(transcribeOnce(volcano(), long)).rejects.toThrow(
    '音频约 61 秒，超过豆包一句话识别的上限（本实现按 60 秒拦）',
  );
  expect(await transcribeOnce(volcano(), new Uint8Array())).toBe('');
  expect(await transcribeOnce(volcano(), recorded(0))).toBe('');
  expect(services.speech().requests).toEqual([]);
  expect(await transcribeOnce(dashscope, long)).toMatch(/^植物在叶/);
});

test('what the account has booked is found by trying, and tried first from then on', async () => {
  const speech = services.speech();
  speech.intercept = ({ headers }) =>
    headers['x-api-resource-id'] === 'volc.bigasr.sauc.duration' ? undefined : refuseAll();
  const credentials = volcano();
  const tried = () => speech.requests.splice(0).map(({ headers }) => headers['x-api-resource-id']);
  await transcribeOnce(credentials, recorded(6400));
  expect(tried()).toEqual(['volc.seedasr.sauc.duration', 'volc.bigasr.sauc.duration']);
  await transcribeOnce(credentials, recorded(6400));
  expect(tried()).toEqual(['volc.bigasr.sauc.duration']);
});

test('another tier is tried when one lets in and then refuses', async () => {
  const speech = services.speech();
  speech.onRecognition = ({ refuse }) => {
    if (speech.recognitions.length === 1)
      refuse(45_000_292, 'quota exceeded for types: audio_duration_lifetime');
  };
  expect(await transcribeOnce(volcano(), recorded(6400))).toMatch(/^.。$/);
  expect(speech.recognitions).toHaveLength(2);
});

test('silence is no failure', async () => {
  const quiet = buildWav(new Uint8Array(6400), { sampleRate: 16_000, channels: 1, bitsPerSample: 16 });
  expect(await transcribeOnce(volcano(), quiet)).toBe('');
  expect(await transcribeOnce(dashscope, quiet)).toBe('');
  expect(await finishAsrStream(await openAsrStream(volcano()))).toBe('');
  expect(events).toEqual([]);
});

test('says why no way led to the service', async () => {
  services.speech().intercept = refuseAll;
  await expect(openAsrStream(volcano())).rejects.toThrow(
    new Error(
      '这个账户还用不了这个模型，请到服务商的网站上开通，或换一个模型（豆包流式语音识别连不上：4 档都：403 bad｜4 档都：403 bad｜WebSocket 这侧：8 组都：握手被拒 (末次试 bigmodel+bigasr.sauc.concurrent)）',
    ),
  );
  await expect(transcribeOnce(volcano(), recorded(6400))).rejects.toThrow(
    /（豆包语音识别失败：4 档都：403 bad｜WebSocket 这侧：4 档都：握手被拒 \(末次 req [-0-9a-f]{36}\)）$/,
  );
  await expect(openAsrStream(dashscope)).rejects.toThrow('阿里云 Qwen-ASR没有流式语音识别接口');
});

test('whoever gives up while the service is silent leaves nothing behind', async () => {
  const speech = services.speech();
  speech.intercept = () => new Promise(() => {});
  const abort = new AbortController();
  const handlers = { onText: () => {}, onDied: () => {} };
  const opening = openVolcanoAsrStream(volcano(), handlers, abort.signal);
  await eventually(() => expect(speech.requests).toHaveLength(1));
  abort.abort();
  await expect(opening).rejects.toThrow('豆包流式识别在连上之前就被中止');
  expect(speech.requests).toHaveLength(1);
});

test('a stream tells what it understands, and its whole text in the end', async () => {
  const id = await openAsrStream(volcano());
  pushAsrAudio(id, sound(6400));
  pushAsrAudio(id, new Uint8Array(16_000));
  pushAsrAudio(id, sound(12_800));
  expect(await finishAsrStream(id)).toBe('植。物在。');
  expect(events).toEqual(
    [
      ['', '植'],
      ['植。', ''],
      ['植。', '物在'],
      ['植。物在。', ''],
    ].map(([committed, partial]) => ({ channel: 'asr:stream:result', payload: { id, committed, partial } })),
  );
  expect(await finishAsrStream(id)).toBe('');
});

test('a broken connection is replaced once, with what was said meanwhile', async () => {
  const speech = services.speech();
  const id = await openAsrStream(volcano());
  pushAsrAudio(id, sound(6400));
  await eventually(() => expect(events).toHaveLength(1));
  let letIn = () => {};
  speech.intercept = () => new Promise((resolve) => (letIn = () => resolve(undefined)));
  speech.recognitions[0]!.socket.terminate();
  await eventually(() => expect(speech.requests).toHaveLength(2));
  for (let i = 0; i < 31; i++) pushAsrAudio(id, sound(6400).fill(i));
  letIn();
  await eventually(() => expect(speech.recognitions[1]?.frames).toHaveLength(31));
  // Six seconds are kept, the newest.
  expect(speech.recognitions[1]!.frames.slice(1).map((frame) => frame.at(-1))).toEqual(
    Array.from({ length: 30 }, (_, i) => i + 1),
  );
  speech.recognitions[1]!.socket.terminate();
  await eventually(() =>
    expect(events.at(-1)).toEqual({
      channel: 'asr:stream:died',
      payload: { id, message: '豆包流式识别连接被关' },
    }),
  );
  expect(await finishAsrStream(id)).toBe('');
});

test('a break at the very end loses nothing that was understood', async () => {
  const speech = services.speech();
  const id = await openAsrStream(volcano());
  pushAsrAudio(id, sound(6400));
  await eventually(() => expect(events).toHaveLength(1));
  const { socket } = speech.recognitions[0]!;
  socket.removeAllListeners('message').on('message', () => socket.terminate());
  expect(await finishAsrStream(id)).toBe('植');
});

test('a DashScope answer may hold texts or objects around them', async () => {
  const speech = services.speech();
  const answer = (content: unknown) => {
    speech.intercept = () => ({ body: { output: { choices: [{ message: { content } }] }, request_id: 'r' } });
    return transcribeOnce(dashscope, recorded(6400));
  };
  expect(await answer([' 你', { text: '好 ' }])).toBe('你好');
  await expect(answer([{ audio: '' }])).rejects.toThrow(
    'ASR 回包的 content 含非字符串元素，需对真机确认 (req r)',
  );
  speech.intercept = ({ headers }) => ({
    status: 401,
    body: { code: 'Bad', message: headers.authorization },
  });
  await expect(transcribeOnce(dashscope, recorded(6400))).rejects.toThrow('ASR 401 Bad: Bearer *** (req )');
});

test('listens with the keys that were entered for the narration', () => {
  expect(resolveAsrCredentials).toThrow(
    '语音识别还没配好：在「语音朗读」里填上阿里云或豆包的密钥，或者直接用键盘输入。',
  );
  saveTtsConfig({ provider: 'builtin', volcano: { app_id: 'a', token: 't' } });
  expect(resolveAsrCredentials()).toEqual({ provider: 'volcano', apiKey: '', appId: 'a', token: 't' });
  saveTtsConfig({ dashscope: { api_key: 'k' } });
  expect(resolveAsrCredentials().provider).toBe('dashscope');
  saveTtsConfig({ provider: 'volcano' });
  expect(resolveAsrCredentials().provider).toBe('volcano');
});
