import { expect, test } from 'vitest';
import type { Slide } from '../shared/deck.ts';
import {
  findMermaidBlocks,
  guardDeckMermaid,
  guardProposalMermaid,
  unwrapMermaidReply,
} from './deckMermaidGuard.ts';
import { closeWindows, openWindow, startEngine } from './engine.fixture.ts';
import { handleMermaidCheckResult } from './mermaidCheck.ts';

const fenced = (code: string) => `\`\`\`mermaid\n${code}\n\`\`\``;
const slide = (body: string): Slide => ({ title: '', body, narration: '', steps: [] });
const provider = {} as never;

test.each([
  [
    'spaces after the word, CR LF, two blocks',
    '甲```mermaid \t\r\nA\r\n``` 乙```mermaid\nB```',
    ['A\r\n', 'B'],
  ],
  ['the kind on the fence line', '```mermaid flowchart\nA\n```', []],
  ['an upper-case word', '```Mermaid\nA\n```', []],
  ['a fence that is never closed', '```mermaid\nA', []],
])('finds diagrams: %s', (_, body, codes) => {
  const blocks = findMermaidBlocks(body);
  expect(blocks.map((block) => block.code)).toEqual(codes);
  expect(blocks.map((block) => body.slice(block.start, block.end))).toEqual(codes);
});

test.each([
  ['```mermaid\nA-->B\n```', 'A-->B'],
  [' ```\nA-->B``` ', 'A-->B'],
  ['```js\nA\n```', '```js\nA\n```'],
  ['A-->B\n\n', 'A-->B'],
])('unwraps the reply %j', (reply, code) => {
  expect(unwrapMermaidReply(reply)).toBe(code);
});

test('replaces each broken diagram in its place, and leaves what can be neither checked nor mended', async () => {
  const asked: string[] = [];
  const slides = [
    slide('没有图'),
    slide(`${fenced('bad 1')}\n中\n${fenced('good')}\n${fenced('bad 22')}\n尾`),
    slide(fenced('unknown') + fenced('bad hopeless')),
  ];
  const guarded = await guardDeckMermaid(slides, {
    provider,
    check: async (code) => (code.startsWith('unknown') ? null : { ok: !code.startsWith('bad'), error: 'E' }),
    repair: async (code, error) => {
      asked.push(`${code.trim()}:${error}`);
      return code.startsWith('bad hopeless') ? 'bad still' : `fixed and longer ${code.trim().slice(4)}\n\n\n`;
    },
  });
  expect(guarded[1]!.body).toBe(
    `${fenced('fixed and longer 1')}\n中\n${fenced('good')}\n${fenced('fixed and longer 22')}\n尾`,
  );
  expect([guarded[0], guarded[2]]).toEqual([slides[0], slides[2]]);
  expect(asked).toEqual(['bad 22:E', 'bad 1:E', 'bad hopeless:E']);
});

test('gives back the very same objects when all diagrams parse', async () => {
  const check = async () => ({ ok: true });
  const slides = [slide(fenced('A'))];
  expect(await guardDeckMermaid(slides, { provider, check })).toBe(slides);
  const turn = { reply: '好', node_proposals: [{ title: '新', slides: [{ body: fenced('A') }] }, null] };
  expect(await guardProposalMermaid(turn, { provider, check })).toBe(turn);

  const verdicts = [{ ok: false }, { ok: true }];
  const repair = async () => 'B';
  const mended = await guardProposalMermaid(turn, { provider, check: async () => verdicts.shift()!, repair });
  expect(mended).toMatchObject({
    reply: '好',
    node_proposals: [{ title: '新', slides: [{ body: fenced('B') }] }, null],
  });
});

test('the page decides over a repair; without a page the model is not asked', async () => {
  const engine = await startEngine();
  try {
    openWindow((_, payload) => {
      const { id, code } = payload as { id: number; code: string };
      handleMermaidCheckResult({ id: id + 1000, ok: true });
      handleMermaidCheckResult({ id, ok: code.startsWith('flowchart'), error: 'Parse error on line 1' });
    });
    engine.model.answer = () => '```mermaid\nflowchart LR\n  A --> B\n\n\n```';
    const options = { provider: engine.provider('ok') };
    const slides = [slide(`${fenced('flowchat LR')}\n讲解`)];
    const [mended] = await guardDeckMermaid(slides, options);
    expect(mended!.body).toBe(`${fenced('flowchart LR\n  A --> B')}\n讲解`);
    const request = engine.model.requests[0]!.body;
    expect(request.messages.at(-1)!.content).toBe(
      '解析器报错：\nParse error on line 1\n\nmermaid 源码：\nflowchat LR\n',
    );

    closeWindows();
    expect(await guardDeckMermaid(slides, options)).toBe(slides);
    expect(engine.model.requests).toHaveLength(1);
  } finally {
    await engine.close();
  }
});
