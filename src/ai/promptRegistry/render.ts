/** Renders a prompt's system and user message with the user's edits in force. */
import type { PromptBlock } from '../../shared/records/prompt.ts';
import { type PromptValues, renderPromptBlocks } from './blocks.ts';
import { getPromptOverrides, resolvePromptBlocks } from './overrides.ts';
import { requirePromptSpec } from './specs.ts';

interface SystemPromptOptions {
  /** The persona of the agent who speaks; null for the factory persona. */
  personaText?: string | null;
  languageInstruction?: string;
}

export function buildSystemPrompt(specId: string, options: SystemPromptOptions = {}): string {
  return renderBlocks(requirePromptSpec(specId).blocks, 'system', options.personaText ?? null, {
    languageInstruction: options.languageInstruction?.trim() ?? '',
  });
}

export function renderUserTurn(specId: string, values: PromptValues): string {
  const { turn } = requirePromptSpec(specId);
  if (!turn) throw new Error(`提示词 ${specId} 还没把 user 段登记进注册表`);
  return renderBlocks(turn, 'user', null, values);
}

function renderBlocks(
  blocks: PromptBlock[],
  role: 'system' | 'user',
  personaText: string | null,
  values: PromptValues,
): string {
  const resolved = resolvePromptBlocks(blocks, getPromptOverrides(), personaText, role);
  return renderPromptBlocks(
    resolved.map((block) => ({
      ...block,
      // A persona goes in as a value: people copy some that hold a "{{user}}", which nobody could fill.
      text: block.editableBy === 'agent' && block.overridden ? '{{personaText}}' : block.effectiveText,
    })),
    { ...values, personaText },
  );
}
