import { getLearningLanguage } from './languageInstruction.ts';
import { getDefaultProvider } from './providers.ts';

/**
 * Names a question by all that the model is told and by the settings with which it is asked: only when these are the same
 * may two devices share one answer.
 */
export function questionKey(told: unknown, provider = getDefaultProvider()): string {
  return JSON.stringify([provider, getLearningLanguage(), told]);
}
