/** Where the speech services are that the user has keys for. */
import { addressSetting } from './addressSetting.ts';

export function dashscopeUrl(): string {
  return addressSetting('QUORVANTILE_DASHSCOPE_URL', 'https://dashscope.aliyuncs.com');
}

export function volcanoSpeechUrl(): string {
  return addressSetting('QUORVANTILE_VOLCANO_SPEECH_URL', 'https://openspeech.bytedance.com');
}
