import { readSettingText } from '../db/settings.ts';
import { LEARNING_LANGUAGES, type LearningLanguage } from '../shared/records/settings.ts';

/** Empty: the prompt's own wording decides. */
const LANGUAGE_INSTRUCTIONS: Record<LearningLanguage, string> = {
  zh: '语言要求：始终用简体中文回答学习者。引用的材料如果不是简体中文，一律译成简体中文再引用，不要给出原文；材料本来就是简体中文的，照原文引用，不改写。翻译要把意思用自然的中文说出来：长而难的句子拆成短句，用规范的书面中文，不带翻译腔。',
  en: 'Language requirement: always answer the learner in English. Render quotations from sources in other languages into English instead of giving them in the original language; quote English sources as written, without rewording.',
  auto: '',
};

export const buildLanguageInstruction = (language: LearningLanguage): string =>
  LANGUAGE_INSTRUCTIONS[language];

/** The language in which the learner is taught, as chosen in the settings: Chinese unless he has said otherwise. */
export function getLearningLanguage(): LearningLanguage {
  const stored = readSettingText('learning_language');
  const languages = Object.keys(LEARNING_LANGUAGES) as LearningLanguage[];
  return languages.find((language) => stored === JSON.stringify(language)) ?? 'zh';
}
