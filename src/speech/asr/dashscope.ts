import { dashscopeUrl } from '../../endpoints/speechAddresses.ts';
import { isRecord } from '../../shared/looseValues.ts';
import { postJson } from '../jsonRequest.ts';
import type { AsrProvider } from './provider.ts';
import { readUtterance } from './utterance.ts';

const DASHSCOPE_ASR_MODEL = 'qwen3-asr-flash';
const DASHSCOPE_ASR_MAX_SECONDS = 300;
const MIB = 1024 * 1024;
const DASHSCOPE_ASR_MAX_BASE64 = 10 * MIB;

export const dashscopeAsrProvider: AsrProvider = {
  id: 'dashscope',
  missingCredentials: ({ apiKey }) => (apiKey === '' ? ['API Key'] : []),
  transcribe: async ({ apiKey }, wav, signal) => {
    const { ok, status, fields } = await postJson(
      `${dashscopeUrl()}/api/v1/services/aigc/multimodal-generation/generation`,
      { Authorization: `Bearer ${apiKey}` },
      {
        model: DASHSCOPE_ASR_MODEL,
        input: { messages: [{ role: 'user', content: [{ audio: audioUrl(wav) }] }] },
        // Without a language the service finds out by itself.
        parameters: { asr_options: { enable_itn: true } },
      },
      signal,
    );
    const { output, code, message, request_id } = fields as DashscopeAnswer;
    const request = `(req ${request_id ?? ''})`;
    if (!ok) throw new Error(`ASR ${status} ${code ?? ''}: ${message ?? '百炼语音识别失败'} ${request}`);
    const content = output?.choices?.[0]?.message?.content;
    if (!Array.isArray(content)) throw new Error(`ASR 回包结构异常，取不到识别文本 ${request}`);
    // A part is a text, or an object around one.
    const texts = content.map((part: unknown) => (isRecord(part) ? part.text : part));
    if (texts.some((text) => typeof text !== 'string')) {
      throw new Error(`ASR 回包的 content 含非字符串元素，需对真机确认 ${request}`);
    }
    return texts.join('').trim();
  },
};

interface DashscopeAnswer {
  output?: { choices?: { message?: { content?: unknown } }[] };
  code?: string;
  message?: string;
  request_id?: string;
}

function audioUrl(wav: Uint8Array): string {
  const { seconds } = readUtterance(wav);
  if ((seconds ?? 0) > DASHSCOPE_ASR_MAX_SECONDS) {
    throw new Error(
      `音频约 ${Math.round(seconds!)} 秒，超过百炼 qwen3-asr-flash 的 ${DASHSCOPE_ASR_MAX_SECONDS} 秒音频上限`,
    );
  }
  const base64 = Buffer.from(wav).toString('base64');
  if (base64.length > DASHSCOPE_ASR_MAX_BASE64) {
    const size = (base64.length / MIB).toFixed(1);
    throw new Error(`音频 base64 后 ${size}MB，超过百炼的 ${DASHSCOPE_ASR_MAX_BASE64 / MIB}MB 上限`);
  }
  return `data:audio/wav;base64,${base64}`;
}
