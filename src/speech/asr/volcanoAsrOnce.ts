/** One attempt to have an utterance recognised: all of it goes out at once, and one connection brings the text. */
import { errorMessage } from '../../shared/errorMessage.ts';
import { isRecord } from '../../shared/looseValues.ts';
import {
  audioFrame,
  decodeFrame,
  errorFrameReason,
  framePayloadText,
  hexDump,
  isSilence,
  MSG_FULL_SERVER_RESPONSE,
  MSG_SERVER_ERROR,
  requestFrame,
  type SpeechFrame,
} from './binaryProtocol.ts';
import type { AsrCredentials } from './provider.ts';
import { AsrHandshakeError, connectVolcanoAsr, HANDSHAKE_REFUSED, PCM_FORMAT } from './volcanoService.ts';

/** 200 milliseconds. */
const AUDIO_CHUNK_BYTES = 6400;

export function utteranceFrames(pcm: Uint8Array): Uint8Array[] {
  const frames = [requestFrame({ audio: PCM_FORMAT, request: { model_name: 'bigmodel', enable_itn: true } })];
  for (let start = 0; start < pcm.length; start += AUDIO_CHUNK_BYTES) {
    const end = start + AUDIO_CHUNK_BYTES;
    frames.push(audioFrame(pcm.subarray(start, end), end >= pcm.length));
  }
  return frames;
}

/** An `AsrHandshakeError` means that another tier may work. */
export function volcanoAsrOnce(
  credentials: AsrCredentials,
  frames: Uint8Array[],
  tier: string,
  requestId: string,
  signal: AbortSignal,
): Promise<string> {
  const request = `(req ${requestId})`;
  return new Promise((resolve, reject) => {
    const results: string[] = [];
    let answered = false;
    const socket = connectVolcanoAsr(credentials, 'bigmodel_nostream', tier, requestId);
    // Only the first end counts; closing may bring about further events.
    const fail = (error: Error) => {
      reject(error);
      socket.close();
    };
    const complete = () => {
      const text = newestText(results);
      if (text !== null) resolve(text);
      else {
        const last = results.at(-1)!.slice(0, 500);
        reject(new Error(`豆包回包取不到识别文本，需对真机确认字段：${last} ${request}`));
      }
      socket.close();
    };

    const abort = () => fail(new Error(`豆包语音识别中止 ${request}`));
    signal.addEventListener('abort', abort, { once: true });

    socket.on('open', () => {
      try {
        for (const frame of frames) socket.send(frame);
      } catch (error) {
        fail(new AsrHandshakeError(`发送音频帧失败：${errorMessage(error)}`));
      }
    });
    socket.on('message', (data, isBinary) => {
      const bytes = isBinary ? (data as Buffer) : Buffer.alloc(0);
      let frame: SpeechFrame;
      let result: string;
      try {
        frame = decodeFrame(bytes);
        result = framePayloadText(frame);
      } catch (error) {
        fail(new Error(`豆包回帧解不开：${errorMessage(error)} [${hexDump(bytes, 32)}] ${request}`));
        return;
      }
      if (isSilence(frame)) complete();
      else if (frame.messageType === MSG_SERVER_ERROR) {
        const reason = errorFrameReason(frame, `负载空，原始头 [${hexDump(bytes, 20)}]`);
        fail(new AsrHandshakeError(reason));
      } else if (frame.messageType !== MSG_FULL_SERVER_RESPONSE) {
        const type = frame.messageType.toString(16);
        const [head, payload] = [hexDump(bytes, 12), hexDump(frame.payload, 64)];
        fail(
          new Error(
            `豆包回帧类型认不出 ${type}，需核对 binaryProtocol 的消息类型常量：头 12 字节 [${head}] 负载 [${payload}] ${request}`,
          ),
        );
      } else {
        answered = true;
        if (result !== '') results.push(result);
        if (frame.last) complete();
      }
    });
    socket.on('error', () => fail(new AsrHandshakeError(HANDSHAKE_REFUSED)));
    socket.on('close', (code, reason) => {
      if (answered) complete();
      else fail(new AsrHandshakeError(`连接提前关闭 code ${code} ${reason}`));
    });
  });
}

/** Empty when nothing was said; null when the results hold no text at all. */
function newestText(results: string[]): string | null {
  if (results.length === 0) return '';
  const texts = results.map(resultText).filter((text) => text !== null);
  return texts.findLast((text) => text !== '') ?? texts[0] ?? null;
}

function resultText(result: string): string | null {
  try {
    const answer: unknown = JSON.parse(result);
    if (!isRecord(answer)) return null;
    const { text = answer.text, additions } = isRecord(answer.result) ? answer.result : {};
    if (typeof text === 'string') return text.trim();
    // Silence brings nothing but notes about the sound.
    return additions === undefined ? null : '';
  } catch {
    return null;
  }
}
