import type { ChannelGroup } from '../../shared/api/desktopApi.ts';

function notYet(): never {
  throw new Error('语音还没接上');
}

export const speechHandlers: ChannelGroup<'tts' | 'asr'> = {
  'tts:getConfig': notYet,
  'tts:setConfig': notYet,
  'tts:synthesize': notYet,
  'tts:audioSrc': notYet,
  'tts:warm': () => false,
  'asr:transcribe': notYet,
  'asr:streamOpen': notYet,
  'asr:streamPush': () => true,
  'asr:streamFinish': () => '',
  'asr:streamClose': () => true,
};
