import type { ChannelGroup } from '../../shared/api/desktopApi.ts';
import { saveTtsConfig, ttsConfigView } from '../../speech/tts/config.ts';
import { synthesizeToDataUrl, ttsAudioSrc, warmTts } from '../../speech/tts/speech.ts';

function notYet(): never {
  throw new Error('语音识别还没接上');
}

export const speechHandlers: ChannelGroup<'tts' | 'asr'> = {
  'tts:getConfig': ttsConfigView,
  'tts:setConfig': (patch) => saveTtsConfig(patch ?? {}),
  'tts:synthesize': (text, agentId) => synthesizeToDataUrl(text, agentId ?? null),
  'tts:audioSrc': (text, agentId) => ttsAudioSrc(text, agentId ?? null),
  'tts:warm': (text, agentId) => warmTts(text, agentId ?? null),
  'asr:transcribe': notYet,
  'asr:streamOpen': notYet,
  'asr:streamPush': () => true,
  'asr:streamFinish': () => '',
  'asr:streamClose': () => true,
};
