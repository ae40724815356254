import { Readable } from 'node:stream';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Reply } from '../../fakes/jsonServer.ts';
import { type Engine, startEngine } from './engine.fixture.ts';
import { getDriver } from './providers.ts';

let engine: Engine;
beforeAll(async () => {
  engine = await startEngine();
});
afterAll(() => engine.close());

const ask = (model = 'ok') => getDriver(engine.provider(model))([{ role: 'user', content: '问' }], { model });

const stream = (...events: unknown[]): Reply => ({
  type: 'text/event-stream',
  body: Readable.from([
    events.map((event) => `data:${typeof event === 'string' ? event : JSON.stringify(event)}\n`).join(''),
  ]),
});
const said = (content: unknown, finish_reason?: string) => ({
  choices: [{ delta: { content }, finish_reason }],
});

test.each<[string, Reply, string]>([
  [
    'without the last line and with a counting event of its own',
    stream(said('光'), said('合', 'stop'), { usage: { prompt_tokens: 3 } }),
    '光合',
  ],
  ['without a reason for its end', stream(said('光合'), '[DONE]'), '光合'],
  [
    'with the whole text once more at its end',
    stream(said('光'), said('合'), { choices: [{ message: { content: '光合' }, finish_reason: 'stop' }] }),
    '光合',
  ],
  [
    'in one piece, over several lines',
    {
      type: 'application/json',
      body: `\n\n${JSON.stringify({ choices: [{ message: { content: '光合' } }] }, null, 2)}`,
    },
    '光合',
  ],
  [
    'with the thoughts of the model in front',
    stream(said('<think>先想想'), said('。</think>\n\n光合', 'stop')),
    '光合',
  ],
])('reads an answer %s', async (_, reply, text) => {
  engine.model.intercept = () => reply;
  expect((await ask()).result).toEqual([{ value: text }]);
});

test.each<[string, Reply, string | RegExp]>([
  ['a stream that ends too early', stream(said('光')), '模型服务的回答中途断了，请再试一次'],
  [
    'an error in the middle',
    stream(said('光'), { choices: [], error: { code: 502, message: 'Provider disconnected' } }),
    '服务出了问题，请稍后再试（HTTP 502：Provider disconnected）',
  ],
  [
    'an error in place of an answer',
    { body: { choices: null, base_resp: { status_code: 1008, status_msg: 'insufficient balance' } } },
    '账户的余额或额度用完了，请充值，或过一会儿再试（insufficient balance）',
  ],
  [
    // FuzzAnything/PromptFuzz#42
    'Gemini’s error in a list',
    {
      status: 400,
      body: [{ error: { code: 400, message: 'API key not valid.', status: 'INVALID_ARGUMENT' } }],
    },
    '密钥不对或已经失效，请在设置中重新填写（HTTP 400：API key not valid.）',
  ],
  [
    'the page of a website',
    { type: 'text/html', body: '<html>你好</html>' },
    /给的不是模型的回答，请检查服务地址/,
  ],
  [
    'a relay that has waited too long',
    { status: 500, body: { error: { message: 'context deadline exceeded' } } },
    '服务出了问题，请稍后再试',
  ],
  ['a website that takes nothing', { status: 405, body: '' }, /上没有这个服务或模型/],
  [
    'an answer without an end',
    { body: { choices: [{ message: { content: '光'.repeat(20_000_001) } }] } },
    '模型的回答没完没了，已经停止接收，请换一个模型再试',
  ],
])('says what is wrong with %s, and asks once', async (_, reply, message) => {
  engine.model.requests.length = 0;
  engine.model.intercept = () => reply;
  await expect(ask()).rejects.toThrow(message);
  expect(engine.model.requests).toHaveLength(1);
});

test.each([
  ['stop', undefined],
  ['length', '没写完就被截断了'],
  ['content_filter', '内容审查拦下了'],
  // HKUDS/Vibe-Trading#308: Gemini keeps its own words, and stops where it would quote a book
  ['RECITATION', '内容审查拦下了'],
  // api-docs.deepseek.com/api/create-chat-completion
  ['insufficient_system_resource', '中途断了'],
])('knows from the word "%s" whether a reply is complete', async (ending, problem) => {
  engine.model.intercept = () => stream(said('光', ending));
  const { unfinished } = await ask();
  expect(unfinished?.message).toEqual(problem && expect.stringContaining(problem));
});

test('a connection that breaks off is a failure, and a service that gives no stream still answers', async () => {
  engine.model.intercept = () => undefined;
  engine.model.answer = () => '光合作用'.repeat(1000);
  await expect(ask('torn')).rejects.toThrow('模型服务的回答中途断了，请再试一次');
  expect((await ask('whole')).result).toEqual([{ value: '光合作用'.repeat(1000) }]);
});
