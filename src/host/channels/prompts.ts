import { getPromptBlueprint, groupPromptSpecsByModule } from '../../ai/promptRegistry/blueprint.ts';
import {
  revertPromptBlock,
  revertPromptSpec,
  setPromptBlockOverride,
} from '../../ai/promptRegistry/overrides.ts';
import '../../ai/prompts/editor/specs.ts';
import '../../ai/prompts/learning/allSpecs.ts';
import type { ChannelGroup } from '../../shared/api/desktopApi.ts';
import { asText } from '../../shared/looseValues.ts';

export const promptHandlers: ChannelGroup<'prompts'> = {
  'prompts:groups': () => groupPromptSpecsByModule(),
  'prompts:blueprint': (specId) => getPromptBlueprint(asText(specId)),
  'prompts:set': (specId, blockId, text, over) =>
    setPromptBlockOverride(String(specId), String(blockId), asText(text), over),
  'prompts:revertBlock': (blockId) => {
    revertPromptBlock(String(blockId));
    return true;
  },
  'prompts:revertSpec': (specId) => revertPromptSpec(String(specId)),
};
