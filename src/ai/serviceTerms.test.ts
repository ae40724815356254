import { afterEach, beforeEach, expect, test } from 'vitest';
import { type Engine, startEngine } from './engine.fixture.ts';
import { openAiForm } from './openAiForm.ts';
import { getDriver } from './providers.ts';
import { openWire } from './wire.ts';

let engine: Engine;
beforeEach(async () => {
  engine = await startEngine();
});
afterEach(() => engine.close());

const ask = (model: string) =>
  getDriver(engine.provider(model))([{ role: 'user', content: 'Say "好"' }], {
    model,
    model_options: { max_tokens: 40_960, temperature: 0.7 },
  });
const sent = (field: string) => engine.model.requests.map(({ body }) => body[field]);

test('sends again what was refused, without it or within the limit, and remembers that for the model', async () => {
  await ask('kimi-k2.6');
  await ask('kimi-k2.6');
  await ask('qwen-max');
  await ask('qwen-max');
  await ask('ok');
  expect(sent('temperature')).toEqual([0.7, undefined, undefined, 0.7, 0.7, 0.7, 0.7]);
  expect(sent('max_tokens')).toEqual([40_960, 40_960, 40_960, 40_960, 8192, 8192, 40_960]);
});

test('knows the limit of OpenAI’s own service by its other name', async () => {
  const ask = openWire(openAiForm(`${engine.model.url}/v1`, '', 'max_completion_tokens'), '');
  const messages = [{ role: 'user' as const, content: 'Say "好"' }];
  await ask({ model: 'gpt-4o', messages, max_tokens: 40_960 });
  await ask({ model: 'gpt-5', messages, max_tokens: 40_960, temperature: 0.7 });
  expect(sent('max_completion_tokens')).toEqual([40_960, 16_384, 40_960, 40_960]);
});

test('asks for as much as a small balance is enough for', async () => {
  await ask('anthropic/claude-sonnet-4.5');
  expect(sent('max_tokens')).toEqual([40_960, 30_104]);
});

test.each([
  [401, 'Invalid key for max_tokens'],
  // OpenRouter
  [402, 'This request requires more credits, or fewer max_tokens. You can only afford 2000.'],
  [429, 'Request too large: reduce max_tokens to 8000'],
  [503, 'The stream of the upstream service has ended'],
  [400, 'Model does not exist'],
])('never repeats a request that was refused with %i: %s', async (status, message) => {
  engine.model.intercept = () => ({ status, body: { error: { message } } });
  await expect(ask('ok')).rejects.toThrow(message);
  expect(engine.model.requests).toHaveLength(1);
});

test('gives up on a service that refuses whatever is sent', async () => {
  const message = 'temperature, stream and max_tokens (at most 8192) are wrong';
  engine.model.intercept = () => ({ status: 400, body: { error: { message } } });
  await expect(ask('ok')).rejects.toThrow(message);
  expect(engine.model.requests.length).toBeLessThan(8);
});
