import { getPromptBlueprint, groupPromptSpecsByModule } from '../../ai/promptRegistry/blueprint.ts';
import {
  revertPromptBlock,
  revertPromptSpec,
  setPromptBlockOverride,
} from '../../ai/promptRegistry/overrides.ts';
import '../../ai/prompts/editor/specs.ts';
import type { ChannelGroup } from '../../shared/api/desktopApi.ts';
import { asText } from '../../shared/looseValues.ts';
import { guarded } from './guarded.ts';

export const promptHandlers: ChannelGroup<'prompts'> = {
  'prompts:groups': () => groupPromptSpecsByModule(),
  'prompts:blueprint': guarded(
    'prompts:blueprint',
    (specId) => getPromptBlueprint(asText(specId)),
    (specId) => [specId],
  ),
  'prompts:set': guarded(
    'prompts:set',
    (specId, blockId, text) => setPromptBlockOverride(String(specId), String(blockId), asText(text)),
    (specId, blockId) => [specId, blockId],
  ),
  'prompts:revertBlock': (blockId) => {
    revertPromptBlock(String(blockId));
    return true;
  },
  'prompts:revertSpec': (specId) => revertPromptSpec(String(specId)),
};
