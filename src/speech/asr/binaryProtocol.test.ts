import { gzipSync } from 'node:zlib';
import { expect, test } from 'vitest';
import {
  audioFrame,
  decodeFrame,
  encodeFrame,
  errorFrameReason,
  framePayloadText,
} from './binaryProtocol.ts';

const hex = (text: string) => Buffer.from(text.replaceAll(' ', ''), 'hex');
const frame = { messageType: 9, last: false, serialization: 1, compression: 0, payload: Buffer.from('ab') };

test('frames are laid out as the service reads them', () => {
  expect(audioFrame(new Uint8Array(), true)).toEqual(hex('11 22 00 00 00000000'));
  expect(encodeFrame({ ...frame, messageType: 1, compression: 1 })).toEqual(hex('11 10 11 00 00000002 6162'));
  expect(encodeFrame({ ...frame, sequence: 7 })).toEqual(hex('11 91 10 00 00000007 00000002 6162'));
  expect(encodeFrame({ ...frame, sequence: -7, last: true })).toEqual(
    hex('11 93 10 00 fffffff9 00000002 6162'),
  );
});

test.each([
  [{ sequence: 0 }, '收到 0'],
  [{ sequence: 7, last: true }, '（收到 7，last=true）'],
  [{ sequence: -7 }, '（收到 -7，last=false）'],
  [{ messageType: 16 }, '消息类型占 4 位，收到 16'],
])('refuses to send %o', (change, message) => {
  expect(() => encodeFrame({ ...frame, ...change })).toThrow(message);
});

test('reads what is declared: a longer header is skipped, and bytes behind the payload are ignored', () => {
  const received = decodeFrame(hex('12 92 10 00 ffffffff 00000001 61 62 63'));
  expect(received).toEqual({ ...frame, last: true, sequence: null, payload: Buffer.from('a') });
  expect(decodeFrame(encodeFrame({ ...frame, sequence: 7 }))).toEqual({ ...frame, sequence: 7 });
});

test.each([
  ['11 90 10', '回帧不足 4 字节头部，读不出分帧'],
  ['21 90 10 00', '分帧协议版本对不上，期望 1 收到 2'],
  ['10 90 10 00', '回帧头部声明 0 字节，长度字段都放不下'],
  ['11 91 10 00 00000001', '回帧头部声明 4 字节还带序号，长度字段放不下'],
  ['11 91 10 00 80000000 00000000', '回帧的序号/长度读成异常值（-2147483648/0），字节流对不上'],
  ['11 90 10 00 ffffffff', '回帧的序号/长度读成异常值（null/-1），字节流对不上'],
  ['11 90 10 00 00000003 61', '回帧声明负载 3 字节，实际只剩 1 字节'],
])('%s is no frame', (bytes, message) => {
  expect(() => decodeFrame(hex(bytes))).toThrow(message);
});

test('a payload may be compressed, and an error may be plain text', () => {
  expect(framePayloadText({ ...frame, compression: 1, payload: gzipSync('你好') })).toBe('你好');
  const error = { ...frame, messageType: 15, sequence: 7 };
  const say = (text: string) => ({ ...error, payload: Buffer.from(text) });
  expect(errorFrameReason(say('{"message":" bad audio ","error":"x"}'))).toBe('ASR 7 bad audio');
  expect(errorFrameReason({ ...say(' bad '), sequence: null })).toBe('无错误码字段 bad');
  // With and without the flag that announces a code.
  expect(errorFrameReason(decodeFrame(hex('11 f0 10 00 02aea541 00000003 626164')))).toBe('ASR 45000001 bad');
  expect(errorFrameReason(decodeFrame(hex('11 f0 10 00 00000003 626164')))).toBe('无错误码字段 bad');
});
