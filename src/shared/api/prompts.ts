import type { PromptBlueprint, PromptEditResult, PromptGroup } from '../records/prompt.ts';

export interface PromptChannels {
  'prompts:groups': () => PromptGroup[];
  'prompts:blueprint': (specId: string) => PromptBlueprint;
  /** `over` is the text that the writer means to replace. Where another stands by now, nothing is written. */
  'prompts:set': (specId: string, blockId: string, text: string, over?: string) => PromptEditResult;
  'prompts:revertBlock': (blockId: string) => boolean;
  /** Answers the number of edits removed. */
  'prompts:revertSpec': (specId: string) => number;
}
