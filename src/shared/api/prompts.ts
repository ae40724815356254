import type { PromptBlueprint, PromptEditResult, PromptGroup } from '../records/prompt.ts';

export interface PromptChannels {
  'prompts:groups': () => PromptGroup[];
  'prompts:blueprint': (specId: string) => PromptBlueprint;
  'prompts:set': (specId: string, blockId: string, text: string) => PromptEditResult;
  'prompts:revertBlock': (blockId: string) => boolean;
  /** Answers the number of edits removed. */
  'prompts:revertSpec': (specId: string) => number;
}
