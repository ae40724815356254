/** The frames in which the volcano service takes audio and answers with text. Every WebSocket message is one frame. */
import { gunzipSync, gzipSync } from 'node:zlib';
import { isRecord, trimmedText } from '../../shared/looseValues.ts';

const FRAME_PROTOCOL_VERSION = 1;
const FRAME_HEADER_BYTES = 4;
const INT32_MAX = 0x7fffffff;

const MSG_FULL_CLIENT_REQUEST = 1;
const MSG_AUDIO_ONLY_REQUEST = 2;
export const MSG_FULL_SERVER_RESPONSE = 9;
export const MSG_SERVER_ERROR = 15;

const FLAG_HAS_SEQUENCE = 1;
const FLAG_LAST_PACKET = 2;

const SERIALIZATION_NONE = 0;
const SERIALIZATION_JSON = 1;
const COMPRESSION_NONE = 0;
const COMPRESSION_GZIP = 1;

export interface SpeechFrame {
  messageType: number;
  /** The last one of its direction. */
  last: boolean;
  serialization: number;
  compression: number;
  /** Negative on the last frame; null on a received frame without one. In an error it is the service's code. */
  sequence?: number | null;
  payload: Uint8Array;
}

export function encodeFrame(frame: SpeechFrame): Buffer<ArrayBuffer> {
  const { messageType, last, serialization, compression, sequence = null, payload } = frame;
  if (sequence !== null) checkSequence(sequence, last);
  check4Bits('消息类型', messageType);
  check4Bits('序列化方式', serialization);
  check4Bits('压缩方式', compression);
  const sequenceBytes = sequence === null ? 0 : 4;
  const flags = (sequence === null ? 0 : FLAG_HAS_SEQUENCE) | (last ? FLAG_LAST_PACKET : 0);
  const bytes = Buffer.alloc(FRAME_HEADER_BYTES + sequenceBytes + 4 + payload.length);
  bytes[0] = (FRAME_PROTOCOL_VERSION << 4) | (FRAME_HEADER_BYTES / 4);
  bytes[1] = (messageType << 4) | flags;
  bytes[2] = (serialization << 4) | compression;
  if (sequence !== null) bytes.writeInt32BE(sequence, FRAME_HEADER_BYTES);
  bytes.writeInt32BE(payload.length, FRAME_HEADER_BYTES + sequenceBytes);
  bytes.set(payload, FRAME_HEADER_BYTES + sequenceBytes + 4);
  return bytes;
}

function checkSequence(sequence: number, last: boolean): void {
  if (!Number.isInteger(sequence) || sequence === 0 || Math.abs(sequence) > INT32_MAX) {
    throw new Error(`分帧序号必须是 int32 内的非零整数，收到 ${sequence}`);
  }
  if (last !== sequence < 0) {
    throw new Error(
      `分帧序号的正负必须和「最后一包」配套：正序号不该标 last，负序号才该（收到 ${sequence}，last=${last}）`,
    );
  }
}

function check4Bits(name: string, value: number): void {
  if (!Number.isInteger(value) || value < 0 || value > 15) throw new Error(`${name}占 4 位，收到 ${value}`);
}

export function decodeFrame(received: Uint8Array): SpeechFrame {
  const bytes = Buffer.from(received.buffer, received.byteOffset, received.byteLength);
  if (bytes.length < FRAME_HEADER_BYTES) {
    throw new Error(`回帧不足 ${FRAME_HEADER_BYTES} 字节头部，读不出分帧`);
  }
  const version = bytes[0]! >> 4;
  if (version !== FRAME_PROTOCOL_VERSION) {
    throw new Error(`分帧协议版本对不上，期望 ${FRAME_PROTOCOL_VERSION} 收到 ${version}`);
  }
  const headerBytes = (bytes[0]! & 15) * 4;
  if (headerBytes < FRAME_HEADER_BYTES) {
    throw new Error(`回帧头部声明 ${headerBytes} 字节，长度字段都放不下`);
  }
  const flags = bytes[1]! & 15;
  const hasSequence = (flags & FLAG_HAS_SEQUENCE) !== 0 || isBareError(bytes, headerBytes);
  const sizeAt = headerBytes + (hasSequence ? 4 : 0);
  if (bytes.length < sizeAt + 4) {
    throw new Error(`回帧头部声明 ${headerBytes} 字节${hasSequence ? '还带序号' : ''}，长度字段放不下`);
  }
  const sequence = hasSequence ? bytes.readInt32BE(headerBytes) : null;
  const size = bytes.readInt32BE(sizeAt);
  if ((sequence ?? 0) < -INT32_MAX || size < 0) {
    throw new Error(`回帧的序号/长度读成异常值（${sequence}/${size}），字节流对不上`);
  }
  const rest = bytes.subarray(sizeAt + 4);
  if (rest.length < size) throw new Error(`回帧声明负载 ${size} 字节，实际只剩 ${rest.length} 字节`);
  return {
    messageType: bytes[1]! >> 4,
    last: (flags & FLAG_LAST_PACKET) !== 0,
    serialization: bytes[2]! >> 4,
    compression: bytes[2]! & 15,
    sequence,
    payload: Buffer.from(rest.subarray(0, size)),
  };
}

/** Errors come with a code and no flag that announces it: then the second number is the size of all that follows. */
function isBareError(bytes: Buffer, headerBytes: number): boolean {
  const textAt = headerBytes + 8;
  if (bytes[1]! >> 4 !== MSG_SERVER_ERROR || bytes.length < textAt) return false;
  return bytes.readInt32BE(textAt - 4) === bytes.length - textAt;
}

/** Opens every connection: what is to be recognised, and how. */
export function requestFrame(parameters: object): Buffer<ArrayBuffer> {
  return encodeFrame({
    messageType: MSG_FULL_CLIENT_REQUEST,
    last: false,
    serialization: SERIALIZATION_JSON,
    compression: COMPRESSION_GZIP,
    payload: gzipSync(JSON.stringify(parameters)),
  });
}

export function audioFrame(pcm: Uint8Array, last: boolean): Buffer<ArrayBuffer> {
  return encodeFrame({
    messageType: MSG_AUDIO_ONLY_REQUEST,
    last,
    serialization: SERIALIZATION_NONE,
    compression: COMPRESSION_NONE,
    payload: pcm,
  });
}

export function framePayloadText({ payload, compression }: SpeechFrame): string {
  if (payload.length === 0) return '';
  return Buffer.from(compression === COMPRESSION_GZIP ? gunzipSync(payload) : payload).toString('utf8');
}

const EMPTY_AUDIO = 45_000_002;

/** An error frame that only tells that nobody has said anything. */
export function isSilence({ messageType, sequence }: SpeechFrame): boolean {
  return messageType === MSG_SERVER_ERROR && sequence === EMPTY_AUDIO;
}

/** What the service says went wrong, or `silence` when it says nothing. */
export function errorFrameReason(frame: SpeechFrame, silence = ''): string {
  const code = frame.sequence == null ? '无错误码字段' : `ASR ${frame.sequence}`;
  return `${code} ${asrErrorMessage(framePayloadText(frame)).slice(0, 300) || silence}`;
}

function asrErrorMessage(text: string): string {
  try {
    const error: unknown = JSON.parse(text);
    if (isRecord(error)) {
      const { message, error: name, error_description, code_msg } = error;
      return [message, name, error_description, code_msg].map(trimmedText).find(Boolean) ?? text.trim();
    }
  } catch {
    // Some errors are plain text.
  }
  return text.trim();
}

export function hexDump(bytes: Uint8Array, length: number): string {
  return Buffer.from(bytes.subarray(0, length)).toString('hex');
}
