import { volcanoSpeechUrl } from '../../endpoints/speechAddresses.ts';
import { postJson } from '../jsonRequest.ts';
import { withinTime } from '../withinTime.ts';
import {
  audioOf,
  audioOptions,
  PIECE_TIMEOUT_MS,
  SPEECH_OK_CODE,
  SPEECH_PIECE_WEIGHT,
  synthesizePieces,
  textToSpeak,
} from './pieces.ts';
import { type TtsCredentials, type TtsProvider, ttsRefusal } from './provider.ts';
import { splitSpeechText } from './splitSpeechText.ts';
import { volcanoCloneSynthesize } from './volcanoClone.ts';
import { volcanoRequestId } from './volcanoRequestId.ts';

const VOLCANO_TTS_CLUSTER = 'volcano_tts';

export const volcanoTtsProvider: TtsProvider = {
  id: 'volcano',
  missingCredentials: ({ voice, apiKey, appId, token }) => {
    if (isClonedVoice(voice)) return apiKey === '' ? ['复刻 Key'] : [];
    return [...(appId === '' ? ['AppID'] : []), ...(token === '' ? ['Access Token'] : [])];
  },
  // Earlier versions kept only the beginning of what a cloned voice has said, so its files have other names now.
  namespace: ({ voice }) => `${isClonedVoice(voice) ? 'volcano-clone' : 'volcano'}|${voice}`,
  synthesize: (credentials, text) =>
    isClonedVoice(credentials.voice)
      ? volcanoCloneSynthesize(credentials, text)
      : synthesizePieces(splitSpeechText(text, SPEECH_PIECE_WEIGHT), (piece) =>
          volcanoTtsRequest(credentials, piece),
        ),
};

function isClonedVoice(voice: string): boolean {
  return /^(?:custom|S)_/.test(voice);
}

async function volcanoTtsRequest(
  { voice, appId, token }: TtsCredentials,
  piece: string,
): Promise<Uint8Array> {
  const { ok, status, fields } = await withinTime(PIECE_TIMEOUT_MS, (signal) =>
    postJson(
      `${volcanoSpeechUrl()}/api/v1/tts`,
      // The service wants a semicolon and no space.
      { Authorization: `Bearer;${token}` },
      {
        app: { appid: appId, token, cluster: VOLCANO_TTS_CLUSTER },
        user: { uid: 'quorvantile' },
        audio: audioOptions(voice),
        request: { reqid: volcanoRequestId(), ...textToSpeak(piece) },
      },
      signal,
    ),
  );
  if (!ok || fields.code !== SPEECH_OK_CODE) {
    throw ttsRefusal(status, fields.code, fields.message || '豆包语音合成失败');
  }
  const audio = audioOf(fields);
  if (audio.length === 0) throw new Error(`TTS 未返回音频 ${fields.log_id ?? ''}`);
  return audio;
}
