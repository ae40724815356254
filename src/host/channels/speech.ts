import type { ChannelGroup } from '../../shared/api/desktopApi.ts';
import { resolveAsrCredentials } from '../../speech/asr/providers.ts';
import { closeAsrStream, finishAsrStream, openAsrStream, pushAsrAudio } from '../../speech/asr/streams.ts';
import { transcribeOnce } from '../../speech/asr/transcribeOnce.ts';
import { saveTtsConfig, ttsConfigView } from '../../speech/tts/config.ts';
import { synthesizeToDataUrl, ttsAudioSrc, warmTts } from '../../speech/tts/speech.ts';

export const speechHandlers: ChannelGroup<'tts' | 'asr'> = {
  'tts:getConfig': ttsConfigView,
  'tts:setConfig': (patch) => saveTtsConfig(patch ?? {}),
  'tts:synthesize': (text, agentId) => synthesizeToDataUrl(text, agentId ?? null),
  'tts:audioSrc': (text, agentId) => ttsAudioSrc(text, agentId ?? null),
  'tts:warm': (text, agentId) => warmTts(text, agentId ?? null),
  'asr:transcribe': (audio) => {
    if (!(audio instanceof Uint8Array)) throw new Error('语音识别没收到音频');
    return transcribeOnce(resolveAsrCredentials(), audio);
  },
  'asr:streamOpen': () => openAsrStream(resolveAsrCredentials()),
  'asr:streamPush': (id, audio) => {
    if (typeof id !== 'string' || !(audio instanceof Uint8Array)) throw new Error('流式识别没收到音频');
    pushAsrAudio(id, audio);
    return true;
  },
  'asr:streamFinish': (id) => {
    if (typeof id !== 'string') throw new Error('流式识别缺少会话 id');
    return finishAsrStream(id);
  },
  'asr:streamClose': (id) => {
    if (typeof id !== 'string') return false;
    closeAsrStream(id);
    return true;
  },
};
