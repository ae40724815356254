import { withoutSecret } from '../../base/withoutSecret.ts';
import { hasBuiltinAccount } from '../../builtin/account.ts';
import { builtinTokenForTts } from '../../builtin/login.ts';
import { builtinApiBase } from '../../builtin/serviceAddress.ts';
import { isRecord } from '../../shared/looseValues.ts';
import { postJson, type ServiceAnswer } from '../jsonRequest.ts';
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
import { type TtsProvider, ttsRefusal } from './provider.ts';
import { speechWeight, splitSpeechText } from './splitSpeechText.ts';

export const builtinTtsProvider: TtsProvider = {
  id: 'builtin',
  missingCredentials: () => (hasBuiltinAccount() ? [] : ['内置AI服务身份']),
  namespace: ({ voice }) => `builtin|${voice}`,
  synthesize: ({ voice }, text) =>
    synthesizePieces(splitSpeechText(text, SPEECH_PIECE_WEIGHT, speechWeight), (piece) =>
      builtinTtsPiece(voice, piece),
    ),
};

/** When the gateway doesn't know the token any more, it is asked once again with a new one. */
async function builtinTtsPiece(voice: string, piece: string): Promise<Uint8Array> {
  let token = await builtinTokenForTts(false);
  let answer = await builtinTtsRequest(token, voice, piece);
  if (answer.status === 401) {
    token = await builtinTokenForTts(true);
    answer = await builtinTtsRequest(token, voice, piece);
  }
  const { ok, status, fields } = answer;
  if (!ok || fields.code !== SPEECH_OK_CODE) {
    // Refusals of the gateway itself lie one level deeper than those of the speech service behind it.
    const { code, message } = isRecord(fields.error) ? fields.error : fields;
    const reason = typeof message === 'string' && message !== '' ? message : '内置AI服务语音合成失败';
    throw ttsRefusal(status, code, withoutSecret(reason, token));
  }
  const audio = audioOf(fields);
  if (audio.length === 0) throw ttsRefusal(status, fields.code, '未返回音频');
  return audio;
}

function builtinTtsRequest(token: string, voice: string, text: string): Promise<ServiceAnswer> {
  return withinTime(PIECE_TIMEOUT_MS, (signal) =>
    postJson(
      `${builtinApiBase()}/tts`,
      { Authorization: `Bearer ${token}` },
      { audio: audioOptions(voice), request: textToSpeak(text) },
      signal,
    ),
  );
}
