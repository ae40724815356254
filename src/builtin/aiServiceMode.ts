import { readSettingText, writeSetting } from '../db/settings.ts';
import type { AiServiceMode } from '../shared/records/builtin.ts';

const MODE = 'ai_service_mode';

export function getAiServiceMode(): AiServiceMode {
  return readSettingText(MODE) === '"custom"' ? 'custom' : 'builtin';
}

export function storeAiServiceMode(mode: AiServiceMode): void {
  writeSetting(MODE, mode);
}
