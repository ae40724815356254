import { createHash } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, statSync, utimesSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { JsonRequest, JsonServer } from '../../../fakes/jsonServer.ts';
import { speechAnswer } from '../../../fakes/speech.ts';
import { speak } from '../../../fakes/voice.ts';
import { ensureBuiltinLogin } from '../../builtin/login.ts';
import { createAgent } from '../../db/agents.ts';
import { parseWav } from '../../shared/wav.ts';
import { useSpeechServices } from '../speechServices.fixture.ts';
import { dropOldSpeech, ttsCacheDir } from './cache.ts';
import { saveTtsConfig } from './config.ts';
import { isRetryableTtsError } from './errors.ts';
import { synthesizeToDataUrl, ttsAudioSrc, warmTts } from './speech.ts';

vi.mock('node:timers/promises', () => ({ setTimeout: vi.fn(async () => {}) }));

const services = useSpeechServices();

async function speakWithBuiltin(): Promise<JsonServer> {
  await ensureBuiltinLogin();
  saveTtsConfig({ provider: 'builtin', enabled: true });
  return services.gateway();
}

function speakWithDashscope(): JsonServer {
  saveTtsConfig({ provider: 'dashscope', dashscope: { api_key: 'dashscope-key' } });
  return services.speech();
}

const fileOf = ({ src }: { src: string }) => join(ttsCacheDir(), src.slice('/tts/'.length));
const speechRequests = ({ requests }: JsonServer) => requests.filter(({ path }) => path.endsWith('tts'));
const spokenText = ({ body }: JsonRequest) => (body as { request: { text: string } }).request.text;

test.each([0, 0xffffffff])(
  'two who ask for a new sentence share one request (stream size %i)',
  async (size) => {
    const gateway = await speakWithBuiltin();
    gateway.intercept = ({ path, body }) => {
      if (path !== '/v1/tts') return undefined;
      const answer = speechAnswer(body as Parameters<typeof speechAnswer>[0]);
      const wav = Buffer.from(answer.data!, 'base64');
      wav.writeUInt32LE(size, 4);
      wav.writeUInt32LE(size, 40);
      return { body: { ...answer, data: wav.toString('base64') } };
    };
    const answers = await Promise.all([ttsAudioSrc('你好。', null), ttsAudioSrc(' 你好。 ', null)]);
    const src = '/tts/cdbd56d34d7a8816038c0ee36d9b6129c5c100e3.wav';
    expect(answers).toEqual([{ src }, { src }]);
    expect(speechRequests(gateway)).toHaveLength(1);
    const wav = readFileSync(fileOf({ src }));
    expect(wav.length).toBeGreaterThan(10_000);
    expect([wav.readUInt32LE(4), wav.readUInt32LE(40)]).toEqual([wav.length - 8, wav.length - 44]);

    expect(await ttsAudioSrc('你好。', null)).toEqual({ src });
    expect((await synthesizeToDataUrl('你好。', null)).dataUrl).toBe(
      `data:audio/wav;base64,${wav.toString('base64')}`,
    );
    expect(speechRequests(gateway)).toHaveLength(1);
    expect(readdirSync(ttsCacheDir())).toHaveLength(1);
  },
);

test('of too much narration that goes which nobody has listened to for the longest time', async () => {
  await speakWithBuiltin();
  const texts = ['一。', '二。', '三。', '四。'];
  const paths: string[] = [];
  for (const [day, text] of texts.entries()) {
    paths.push(fileOf(await ttsAudioSrc(text, null)));
    utimesSync(paths[day]!, day + 1, 1);
  }
  await ttsAudioSrc('一。', null);
  const sizes = paths.map((path) => statSync(path).size);
  const left = () => paths.map((path) => existsSync(path));

  await dropOldSpeech();
  expect(left()).toEqual([true, true, true, true]);
  await dropOldSpeech(sizes[0]! + sizes[3]!);
  expect(left()).toEqual([true, false, false, true]);
});

test('a long text is spoken in pieces and heard as one', async () => {
  const gateway = await speakWithBuiltin();
  const whole = parseWav(readFileSync(fileOf(await ttsAudioSrc('水'.repeat(200), null))))!;
  const pieces = speechRequests(gateway).map(spokenText);
  expect(pieces.map((piece) => piece.length)).toEqual([150, 50]);
  const sizes = pieces.map(
    (text) =>
      parseWav(
        Buffer.from(
          speechAnswer({ audio: { voice_type: 'BV001_streaming' }, request: { text } }).data!,
          'base64',
        ),
      )!.pcm.length,
  );
  expect(whole.pcm.length).toBe(sizes[0]! + sizes[1]!);
});

test('an overloaded service is asked again, ever later', async () => {
  const speech = speakWithDashscope();
  const refusals = Array.from({ length: 5 }, () => ({ status: 503, body: {} }));
  speech.intercept = () => refusals.pop();
  vi.mocked(sleep).mockClear();
  await ttsAudioSrc('水', null);
  const waits = vi.mocked(sleep).mock.calls.map(([milliseconds]) => milliseconds);
  expect(waits.filter((wait) => wait !== 0)).toEqual([800, 1600, 2400, 3200, 4000]);
  expect(speech.requests.filter(({ method }) => method === 'POST')).toHaveLength(6);
});

test('a refusal is final, and never shows the key that it quotes', async () => {
  const speech = speakWithDashscope();
  speech.intercept = ({ headers }) => ({
    status: 401,
    body: { code: 'InvalidApiKey', message: `${headers.authorization} is wrong` },
  });
  await expect(ttsAudioSrc('水', null)).rejects.toThrow(
    '密钥不对或已经失效，请在设置中重新填写（TTS 401 InvalidApiKey: Bearer *** is wrong）',
  );
  expect(await warmTts('水', null)).toBe(false);
  expect(speech.requests).toHaveLength(2);
  expect(readdirSync(ttsCacheDir())).toEqual([]);
});

test('a token that the gateway forgot is renewed once', async () => {
  const gateway = await speakWithBuiltin();
  const stale = gateway.requests.length;
  gateway.intercept = ({ path, headers }) => {
    const isFirst = speechRequests(gateway).length === 1;
    return path === '/v1/tts' && (isFirst || !headers.authorization) ? { status: 401, body: {} } : undefined;
  };
  await ttsAudioSrc('水', null);
  gateway.intercept = ({ path }) => (path === '/v1/tts' ? { status: 401, body: {} } : undefined);
  await expect(ttsAudioSrc('光', null)).rejects.toThrow('TTS 401 : 内置AI服务语音合成失败');
  const paths = gateway.requests.slice(stale).map(({ path }) => path);
  const renewed = ['/v1/tts', '/v1/auth/challenge', '/v1/auth/token', '/v1/tts'];
  expect(paths).toEqual([...renewed, ...renewed]);
});

test('an agent speaks with its own voice, and new keys keep what was spoken', async () => {
  const speech = services.speech();
  saveTtsConfig({ provider: 'volcano', volcano: { app_id: 'app', token: 'first', api_key: 'clone' } });
  const agent = createAgent({ name: '老师', persona: '', voice: 'custom_1' });
  const [own, other] = [await ttsAudioSrc('你好', agent.id), await ttsAudioSrc('你好', null)];
  expect(own).not.toEqual(other);
  expect(
    speech.requests.map(({ path, headers }) => [path, headers['x-api-key'] ?? headers.authorization]),
  ).toEqual([
    ['/api/v3/tts/unidirectional/sse', 'clone'],
    ['/api/v1/tts', 'Bearer;first'],
  ]);
  saveTtsConfig({ volcano: { token: 'second' } });
  expect(await ttsAudioSrc('你好', null)).toEqual(other);
  expect(speech.requests).toHaveLength(2);
});

test.each(['custom_1', 'S_1'])('the cloned voice %s is heard to the end of its sentence', async (voice) => {
  saveTtsConfig({ provider: 'volcano', volcano: { voice, api_key: 'clone' } });
  const sentence = '光合作用把光能变成化学能。';
  // As an earlier version has left it.
  const beginning = createHash('sha1').update(`volcano|${voice}|${sentence}`).digest('hex');
  writeFileSync(join(ttsCacheDir(), `${beginning}.wav`), speak('光', voice));
  const wav = readFileSync(fileOf(await ttsAudioSrc(sentence, null)));
  expect(parseWav(wav)).toEqual(parseWav(speak(sentence, voice)));

  services.speech().intercept = () => ({
    status: 403,
    body: { header: { code: 45_000_030, message: 'requested resource not granted' } },
  });
  await expect(ttsAudioSrc('水', null)).rejects.toThrow('TTS 403 45000030: requested resource not granted');
});

test.each(['S_1', 'BV001_streaming'])(
  'no key of the voice %s follows a service that sends its callers on',
  async (voice) => {
    const elsewhere = services.speech();
    const service = createServer((request, response) => {
      request.resume();
      response.writeHead(307, { location: elsewhere.url + request.url }).end();
    });
    await new Promise<void>((resolve) => service.listen(0, '127.0.0.1', resolve));
    onTestFinished(() => void service.close());
    vi.stubEnv(
      'QUORVANTILE_VOLCANO_SPEECH_URL',
      `http://127.0.0.1:${(service.address() as AddressInfo).port}`,
    );
    saveTtsConfig({ provider: 'volcano', volcano: { voice, api_key: 'key', app_id: '1', token: 'token' } });
    await expect(ttsAudioSrc('水', null)).rejects.toThrow();
    expect(elsewhere.requests).toEqual([]);
  },
);

test.each([
  ['TTS 200 45000000: quota exceeded for types: concurrency', true],
  ['TTS 429 3001: quota exceeded for types: text_words_lifetime', false],
])('after "%s" it is tried again: %s', (reason, isTriedAgain) => {
  expect(isRetryableTtsError(reason)).toBe(isTriedAgain);
});

test('a stored file that is wrong or empty is mended when it is wanted', async () => {
  speakWithDashscope();
  const file = fileOf(await ttsAudioSrc('水', null));
  const wav = readFileSync(file);
  for (const wrong of [Buffer.concat([wav, Buffer.from('tail')]), '']) {
    writeFileSync(file, wrong);
    expect(await warmTts('水', null)).toBe(true);
    expect(readFileSync(file)).toEqual(wav);
  }
});

test('says what is missing before anything is sent', async () => {
  await expect(ttsAudioSrc('水', null)).rejects.toThrow('还没选语音供应商，在「语音朗读」里点一家');
  const view = saveTtsConfig({ provider: 'volcano', enabled: true });
  expect(view).toMatchObject({ ready: false, providers: { volcano: { needs: ['AppID', 'Access Token'] } } });
  await expect(ttsAudioSrc('水', null)).rejects.toThrow('语音还没配好，缺少 AppID、Access Token');
  saveTtsConfig({ volcano: { app_id: 'a', token: 't', voice: 'custom_1' } });
  await expect(ttsAudioSrc('水', null)).rejects.toThrow('语音还没配好，缺少 复刻 Key');
  expect(saveTtsConfig({ volcano: { api_key: 'k' } }).ready).toBe(true);
  await expect(synthesizeToDataUrl(' \n', null)).rejects.toThrow('合成文本为空');
  speakWithDashscope();
  await expect(ttsAudioSrc('水'.repeat(601), null)).rejects.toThrow('单次合成超过 600 字');
  expect(services.speech().requests).toEqual([]);
});
