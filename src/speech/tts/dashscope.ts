import { dashscopeUrl } from '../../endpoints/speechAddresses.ts';
import { postJson } from '../jsonRequest.ts';
import { withinTime } from '../withinTime.ts';
import { type TtsCredentials, type TtsProvider, ttsRefusal } from './provider.ts';

const DASHSCOPE_TTS_MAX_CHARS = 600;
const TIMEOUT_MS = 45_000;

export const dashscopeTtsProvider: TtsProvider = {
  id: 'dashscope',
  missingCredentials: ({ apiKey }) => (apiKey === '' ? ['API Key'] : []),
  namespace: ({ model, voice }) => `${model}|${voice}`,
  synthesize: async (credentials, text) => {
    if ([...text].length > DASHSCOPE_TTS_MAX_CHARS)
      throw new Error(`单次合成超过 ${DASHSCOPE_TTS_MAX_CHARS} 字`);
    return withinTime(TIMEOUT_MS, async (signal) =>
      download(await requestAudio(credentials, text, signal), signal),
    );
  },
};

interface DashscopeAnswer {
  output?: { audio?: { url?: string } };
  code?: string;
  message?: string;
  request_id?: string;
}

/** The address at which the audio waits. */
async function requestAudio(
  { model, voice, apiKey }: TtsCredentials,
  text: string,
  signal: AbortSignal,
): Promise<string> {
  const language_type = /[\u3400-\u9fff]/.test(text) ? 'Chinese' : 'English';
  const { ok, status, fields } = await postJson(
    `${dashscopeUrl()}/api/v1/services/aigc/multimodal-generation/generation`,
    { Authorization: `Bearer ${apiKey}` },
    { model, input: { text, voice, language_type } },
    signal,
  );
  const { output, code, message, request_id } = fields as DashscopeAnswer;
  if (!ok) throw ttsRefusal(status, code, message);
  const url = output?.audio?.url;
  if (!url) throw new Error(`TTS 未返回音频地址 ${request_id ?? ''}`);
  return url;
}

async function download(url: string, signal: AbortSignal): Promise<Uint8Array> {
  const response = await fetch(url, { signal });
  if (!response.ok) throw new Error(`音频下载失败 ${response.status}`);
  return new Uint8Array(await response.arrayBuffer());
}
