import { beforeEach, describe, expect, it } from 'vitest';
import type { PromptOverrideStore } from '../../db/promptOverrides.ts';
import { factoryHash, languageTail, payloadPromptBlock } from './blocks.ts';
import { getPromptBlueprint, groupPromptSpecsByModule } from './blueprint.ts';
import {
  PROMPT_OVERRIDE_MAX_BYTES,
  revertPromptBlock,
  revertPromptSpec,
  setPromptBlockOverride,
  setPromptOverrideStore,
} from './overrides.ts';
import { buildSystemPrompt, renderUserTurn } from './render.ts';
import { readPromptSpec } from './specFile.ts';
import { findPromptSpec, registerPromptSpecs } from './specs.ts';

const FILE = `<!-- persona | persona | 角色 | 为什么 | editableBy: agent -->
# 角色

你是老师。

<!-- rules | task-rules | 规则 -->
1. 讲清楚。
<!-- contract | output-contract | 第 2 条 -->
2. 只交回 JSON，写成 {a} 或 {{ a }}。

<!-- user -->
<!-- turn.quote | protocol | 原文 | | when: quote -->
原文：{{quote}}

<!-- turn.question | protocol | 问题 -->
问题：{{question}}

<!-- turn.closing | task-rules | 收尾 -->
{{name}}，请答 {{count}} 句。
`;

const lesson = readPromptSpec('test.lesson', '讲课', [], FILE);
lesson.blocks.push(languageTail('test.lesson'));
const json = {
  ...readPromptSpec('test.json', '载荷', [], FILE),
  turn: [payloadPromptBlock('test.json', '卡片')],
};
registerPromptSpecs([lesson, json]);

const values = { quote: null, question: '为什么？', name: '小林', count: 2 };
const set = (name: string, text: string) =>
  setPromptBlockOverride('test.lesson', `test.lesson.${name}`, text);

function memoryStore(): PromptOverrideStore {
  const rows = new Map<string, { blockId: string; specId: string; text: string; factoryHash: string }>();
  return {
    list: () => [...rows.values()],
    put: (blockId, specId, override) => void rows.set(blockId, { blockId, specId, ...override }),
    remove: (blockId) => void rows.delete(blockId),
  };
}

beforeEach(() => setPromptOverrideStore(memoryStore()));

describe('rendering', () => {
  it('sends the text as it stands in the file, the comments left out', () => {
    expect(buildSystemPrompt('test.lesson')).toBe(
      '# 角色\n\n你是老师。\n\n1. 讲清楚。\n2. 只交回 JSON，写成 {a} 或 {{ a }}。',
    );
  });

  it('puts in the persona of the agent and the chosen language', () => {
    const text = buildSystemPrompt('test.lesson', {
      personaText: '你是海盗。',
      languageInstruction: ' 说中文。 ',
    });
    expect(text.startsWith('你是海盗。\n\n1.')).toBe(true);
    expect(text.endsWith('。\n\n说中文。')).toBe(true);
    expect(buildSystemPrompt('test.lesson', { languageInstruction: '  ' })).not.toMatch(/\s$/);
  });

  it.each([null, '', ' \n '])('leaves a block out with its glue while its value is %j', (quote) => {
    expect(renderUserTurn('test.lesson', { ...values, quote })).toBe('问题：为什么？\n\n小林，请答 2 句。');
  });

  it('keeps what looks like a pattern or a placeholder inside a value', () => {
    const quote = "$& $1 $$ $' {{question}} {{nothing}}";
    expect(renderUserTurn('test.lesson', { ...values, quote })).toContain(`原文：${quote}\n\n问题：为什么？`);
  });

  it('writes null as empty text, but stops at a value that nobody passed', () => {
    expect(renderUserTurn('test.lesson', { ...values, question: null })).toMatch(/^问题：\n/);
    const { question: _, ...rest } = values;
    expect(() => renderUserTurn('test.lesson', rest)).toThrow(
      'user 段块 test.lesson.turn.question 用到 {{question}}，调用方没递这个值',
    );
  });

  it('sends a payload as it is and nothing else', () => {
    expect(renderUserTurn('test.json', { payload: '{"a":["$&",1]}' })).toBe('{"a":["$&",1]}');
  });

  it('names what is missing from the registry', () => {
    expect(() => buildSystemPrompt('test.none')).toThrow('提示词注册表里没有 test.none');
    registerPromptSpecs([{ ...json, id: 'test.system_only', turn: undefined }]);
    expect(() => renderUserTurn('test.system_only', {})).toThrow(
      '提示词 test.system_only 还没把 user 段登记进注册表',
    );
    expect(() => registerPromptSpecs([{ ...lesson }])).toThrow(
      '同一个 spec id 挂在两条 spec 上：test.lesson',
    );
    expect(findPromptSpec('test.lesson')).toBe(lesson);
  });
});

describe('edits', () => {
  it.each([
    ['none', '文字', '提示词注册表里没有这一块'],
    ['contract', '文字', '这一段是结构契约或消息布局，改不动'],
    ['persona', '文字', '这一段由 Agent 的人设提供，去 Agent 管理里改'],
    ['rules', ' \n', '正文不能空着：要恢复出厂请用「恢复这一段」'],
    ['rules', `${'讲'.repeat(66_666)}abc`, '这一段太长了'],
    ['rules', '讲 {{topic}}', '这一段没有占位符，写进来就是模型会原样读到的一串花括号'],
    ['turn.closing', '{{name}}', '这一段里的占位符要照原样留着：{{count}}、{{name}}'],
  ])('refuses %s', (name, text, error) => {
    expect(set(name, text)).toEqual({ ok: false, error });
    expect(getPromptBlueprint('test.lesson').overriddenCount).toBe(0);
  });

  it('takes a text of exactly the largest size, and placeholders in any order and number', () => {
    expect(set('rules', 'a'.repeat(PROMPT_OVERRIDE_MAX_BYTES))).toEqual({ ok: true });
    expect(set('turn.closing', ' {{count}} 句，{{name}}，{{count}} 句 ')).toEqual({ ok: true });
    expect(renderUserTurn('test.lesson', values)).toMatch(/\n\n 2 句，小林，2 句 $/);
  });

  it('marks an edit whose factory text has changed, and keeps it in force', () => {
    const store = memoryStore();
    store.put('test.lesson.rules', 'test.lesson', { text: '改过', factoryHash: factoryHash('旧的出厂文字') });
    store.put('test.lesson.contract', 'test.lesson', {
      text: '合约',
      factoryHash: factoryHash(lesson.blocks[2]!.text),
    });
    setPromptOverrideStore(store);
    const blocks = getPromptBlueprint('test.lesson').blocks;
    expect(blocks.map(({ drifted }) => drifted).slice(0, 3)).toEqual([false, true, false]);
    expect(buildSystemPrompt('test.lesson')).toContain('改过\n合约');
  });

  it('changes nothing when the store fails', () => {
    const failing = () => {
      throw new Error('disk full');
    };
    setPromptOverrideStore({ ...memoryStore(), put: failing });
    expect(() => set('rules', '新')).toThrow('disk full');
    expect(buildSystemPrompt('test.lesson')).toContain('1. 讲清楚。');
  });

  it('reverts one block or a whole prompt', () => {
    set('rules', '新');
    set('turn.closing', '{{count}}{{name}}');
    const summary = () => groupPromptSpecsByModule()[0]!.specs.find(({ id }) => id === 'test.lesson');
    expect(summary()).toMatchObject({ blockCount: 7, overriddenCount: 2 });
    revertPromptBlock('test.lesson.rules');
    expect(buildSystemPrompt('test.lesson')).toContain('1. 讲清楚。');
    expect(revertPromptSpec('test.lesson')).toBe(1);
    expect(revertPromptSpec('test.none')).toBe(0);
    expect(summary()?.overriddenCount).toBe(0);
  });
});
