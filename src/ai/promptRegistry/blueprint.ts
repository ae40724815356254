/** What the prompt manager shows of the registry. */
import type { PromptBlueprint, PromptGroup } from '../../shared/records/prompt.ts';
import { allPromptBlocks } from './blocks.ts';
import { getPromptOverrides, resolvePromptBlocks } from './overrides.ts';
import { listPromptSpecs, requirePromptSpec } from './specs.ts';

export function groupPromptSpecsByModule(): PromptGroup[] {
  const edits = getPromptOverrides();
  const groups = new Map<string, PromptGroup>();
  for (const spec of listPromptSpecs()) {
    const { id, module, title } = spec;
    const blocks = allPromptBlocks(spec);
    const overriddenCount = blocks.filter((block) => edits.has(block.id)).length;
    const group = groups.get(module) ?? { module, specs: [] };
    group.specs.push({ id, module, title, blockCount: blocks.length, overriddenCount });
    groups.set(module, group);
  }
  return [...groups.values()].sort((a, b) => (a.module < b.module ? -1 : 1));
}

export function getPromptBlueprint(specId: string): PromptBlueprint {
  const { id, module, title, callSites, blocks, turn = [] } = requirePromptSpec(specId);
  const edits = getPromptOverrides();
  const resolved = [
    ...resolvePromptBlocks(blocks, edits, null, 'system'),
    ...resolvePromptBlocks(turn, edits, null, 'user'),
  ];
  return {
    id,
    module,
    title,
    callSites,
    blocks: resolved,
    overriddenCount: resolved.filter((block) => block.overridden).length,
  };
}
