/** The parts every prompt is made of, and how a list of them becomes one text. */
import { createHash } from 'node:crypto';
import type { PromptBlock, PromptKind, PromptSpec } from '../../shared/records/prompt.ts';

/** A name that is missing stops the rendering; a name present with null gives empty text. */
export type PromptValues = Record<string, string | number | boolean | null>;

type BlockExtras = Partial<PromptBlock>;

const PLACEHOLDER = /\{\{([A-Za-z0-9_]+)\}\}/g;

export function promptBlock(
  specId: string,
  name: string,
  label: string,
  kind: PromptKind,
  locked: boolean,
  glue: string,
  text: string,
  extras: BlockExtras = {},
): PromptBlock {
  return { id: `${specId}.${name}`, label, kind, locked, glue, text, cacheTier: 'session', ...extras };
}

export const turnPromptBlock: typeof promptBlock = (specId, name, label, kind, locked, glue, text, extras) =>
  promptBlock(specId, name, label, kind, locked, glue, text, { cacheTier: 'turn', ...extras });

/** The user message of a call whose material is computed JSON. */
export function payloadPromptBlock(specId: string, material: string): PromptBlock {
  return turnPromptBlock(
    specId,
    'payload',
    '本轮载荷（代码算出的 JSON）',
    'protocol',
    true,
    '',
    '{{payload}}',
    { why: `整块都是代码为这一轮算出的材料（${material}），页面上没有可改的字，锁定块的改动主机也不会存` },
  );
}

/** The sentence chosen by the learning-language setting, as the last block of a system message. */
export function languageTail(specId: string): PromptBlock {
  return promptBlock(
    specId,
    'language',
    '语言指令（这一场选定怎么说）',
    'protocol',
    true,
    '\n\n',
    '{{languageInstruction}}',
    {
      when: 'languageInstruction',
      why: '学习语言设置选定的那一句（只有中文和英文两种，没有选定时整块不发）；引文要不要翻译只由这一句决定，别的块都不写',
    },
  );
}

export function allPromptBlocks(spec: PromptSpec): PromptBlock[] {
  return [...spec.blocks, ...(spec.turn ?? [])];
}

/** The system text as shipped: no edits, no persona, no conditional blocks. */
export function joinPromptBlocks(spec: PromptSpec): string {
  return joinTexts(spec.blocks.filter((block) => !block.when));
}

export function placeholderNames(text: string): string[] {
  return Array.from(text.matchAll(PLACEHOLDER), (match) => match[1]!);
}

export function renderPromptBlocks(
  blocks: Pick<PromptBlock, 'id' | 'glue' | 'when' | 'text'>[],
  values: PromptValues,
): string {
  const emitted = blocks.filter((block) => !block.when || isPresent(values[block.when]));
  return joinTexts(
    emitted.map((block) => ({
      glue: block.glue,
      // One pass with a function: the values hold "$&" and "{{…}}" of their own.
      text: block.text.replace(PLACEHOLDER, (_, name: string) => {
        if (Object.hasOwn(values, name)) return String(values[name] ?? '');
        throw new Error(`user 段块 ${block.id} 用到 {{${name}}}，调用方没递这个值`);
      }),
    })),
  );
}

/** Tells a later change of the factory text from the text that a user's edit replaced. */
export function factoryHash(text: string): string {
  return createHash('sha256').update(text, 'utf8').digest('hex').slice(0, 16);
}

function joinTexts(blocks: Pick<PromptBlock, 'glue' | 'text'>[]): string {
  return blocks.map((block, index) => (index === 0 ? block.text : block.glue + block.text)).join('');
}

function isPresent(value: PromptValues[string] | undefined): boolean {
  return typeof value === 'string' ? value.trim() !== '' : Boolean(value);
}
