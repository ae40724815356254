import { afterAll, beforeAll, expect, test } from 'vitest';
import { REFUSALS } from '../../fakes/refusals.ts';
import { type Engine, startEngine } from './engine.fixture.ts';
import { testProvider } from './providers.ts';

let engine: Engine;
beforeAll(async () => {
  engine = await startEngine();
});
afterAll(() => engine.close());

const ADVICE: [RegExp, string][] = [
  [/-little-money$|^groq/, '调小「最大 Token」'],
  [/-no-(?:money|gift)$/, '余额或额度用完了'],
  [/-wrong-key$/, '密钥不对'],
  [/-abroad$/, '不对你所在的地区开放'],
  [/-not-open$/, '到服务商的网站上开通'],
  [/-inspected$/, '内容审查没有放行'],
  [/-busy$/, '忙不过来'],
];

test.each(Object.keys(REFUSALS))('says after one request how to go on: %s', async (model) => {
  engine.model.requests.length = 0;
  const [, advice] = ADVICE.find(([pattern]) => pattern.test(model))!;
  expect(await testProvider(engine.provider(model))).toEqual({
    success: false,
    error: expect.stringContaining(advice),
  });
  expect(engine.model.requests).toHaveLength(1);
});
