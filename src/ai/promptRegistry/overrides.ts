/** The user's edits of single blocks: checking and keeping them, and deciding which text of a block is in force. */
import type { PromptOverrideStore } from '../../db/promptOverrides.ts';
import type { PromptBlock, PromptEditResult, ResolvedPromptBlock } from '../../shared/records/prompt.ts';
import { allPromptBlocks, factoryHash, placeholderNames } from './blocks.ts';
import { findPromptSpec } from './specs.ts';

type OverrideMap = ReadonlyMap<string, { text: string; factoryHash: string }>;

export const PROMPT_OVERRIDE_MAX_BYTES = 200_000;

let store: PromptOverrideStore | null = null;
let overrides: OverrideMap | null = null;

export function setPromptOverrideStore(next: PromptOverrideStore): void {
  store = next;
  overrides = null;
}

export function getPromptOverrides(): OverrideMap {
  overrides ??= new Map(
    store?.list().map(({ blockId, text, factoryHash }) => [blockId, { text, factoryHash }]) ?? [],
  );
  return overrides;
}

export function resolvePromptBlocks(
  blocks: PromptBlock[],
  edits: OverrideMap,
  personaText: string | null,
  role: ResolvedPromptBlock['role'],
): ResolvedPromptBlock[] {
  return blocks.map(({ text: factoryText, cacheTier: _, ...block }) => {
    const agentOwned = block.editableBy === 'agent';
    const edit = agentOwned ? undefined : edits.get(block.id);
    const overrideText = agentOwned ? personaText : (edit?.text ?? null);
    return {
      ...block,
      role,
      factoryText,
      overrideText,
      effectiveText: overrideText ?? factoryText,
      overridden: overrideText !== null,
      drifted: edit !== undefined && edit.factoryHash !== factoryHash(factoryText),
      editableBy: block.editableBy ?? 'global',
      globallyEditable: !block.locked && !agentOwned,
    };
  });
}

/** Writes over no other text than `over`, if that is given. */
export function setPromptBlockOverride(
  specId: string,
  blockId: string,
  text: string,
  over?: string,
): PromptEditResult {
  const spec = findPromptSpec(specId);
  const block = spec && allPromptBlocks(spec).find(({ id }) => id === blockId);
  if (!block) return refused('提示词注册表里没有这一块');
  if (block.locked) return refused('这一段是结构契约或消息布局，改不动');
  if (block.editableBy === 'agent') return refused('这一段由 Agent 的人设提供，去 Agent 管理里改');
  if (text.trim() === '') return refused('正文不能空着：要恢复出厂请用「恢复这一段」');
  if (Buffer.byteLength(text, 'utf8') > PROMPT_OVERRIDE_MAX_BYTES) return refused('这一段太长了');

  const expected = distinctPlaceholders(block.text);
  if (distinctPlaceholders(text).join() !== expected.join()) {
    return refused(
      expected.length > 0
        ? `这一段里的占位符要照原样留着：${expected.map((name) => `{{${name}}}`).join('、')}`
        : '这一段没有占位符，写进来就是模型会原样读到的一串花括号',
    );
  }

  const edits = getPromptOverrides();
  const present = edits.get(blockId)?.text ?? block.text;
  if (over !== undefined && over !== present) return refused('这一段刚在别处改过，请再按一次保存');

  const override = { text, factoryHash: factoryHash(block.text) };
  store?.put(blockId, specId, override);
  overrides = new Map(edits).set(blockId, override);
  return { ok: true };
}

export function revertPromptBlock(blockId: string): void {
  const left = new Map(getPromptOverrides());
  store?.remove(blockId);
  left.delete(blockId);
  overrides = left;
}

/** Gives the number of edits removed. A block that another prompt shares loses its edit there too. */
export function revertPromptSpec(specId: string): number {
  const spec = findPromptSpec(specId);
  const edited = spec ? allPromptBlocks(spec).filter(({ id }) => getPromptOverrides().has(id)) : [];
  for (const { id } of edited) revertPromptBlock(id);
  return edited.length;
}

function distinctPlaceholders(text: string): string[] {
  return [...new Set(placeholderNames(text))].sort();
}

function refused(error: string): PromptEditResult {
  return { ok: false, error };
}
