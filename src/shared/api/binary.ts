/** Bytes on a bridge that carries JSON: `{ __binary: 'base64', data }` stands for them, at any depth of a value. */

/** Replaces every ArrayBuffer, typed array and data view by its packed form; all else stays the same object. */
export function packBinary(value: unknown): unknown {
  if (value instanceof ArrayBuffer) return packed(new Uint8Array(value));
  if (ArrayBuffer.isView(value)) {
    return packed(new Uint8Array(value.buffer, value.byteOffset, value.byteLength));
  }
  return mapChildren(value, packBinary);
}

export function unpackBinary(value: unknown): unknown {
  return isPacked(value) ? base64ToBytes(value.data) : mapChildren(value, unpackBinary);
}

function packed(bytes: Uint8Array) {
  return { __binary: 'base64', data: bytesToBase64(bytes) };
}

function isPacked(value: unknown): value is { data: string } {
  if (typeof value !== 'object' || value === null) return false;
  const { __binary: kind, data } = value as { __binary?: unknown; data?: unknown };
  return kind === 'base64' && typeof data === 'string';
}

/** Copies a list or object only when one of its children changes: most calls carry no bytes at all. */
function mapChildren(value: unknown, change: (child: unknown) => unknown): unknown {
  if (typeof value !== 'object' || value === null || 'toJSON' in value) return value;
  const children = value as Record<string, unknown>;
  let copy: Record<string, unknown> | undefined;
  for (const key in children) {
    const next = change(children[key]);
    if (next === children[key]) continue;
    copy ??= (Array.isArray(value) ? [...value] : { ...value }) as Record<string, unknown>;
    copy[key] = next;
  }
  return copy ?? value;
}

const ALPHABET = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/';
const CODES = Uint8Array.from(ALPHABET, (character) => character.charCodeAt(0));
const NO_DIGIT = 64;
const DIGITS = new Uint8Array(128).fill(NO_DIGIT);
CODES.forEach((code, digit) => {
  DIGITS[code] = digit;
});

/** Bytes encoded in one go: a multiple of three. Calls with four times as many arguments are three times slower. */
const ENCODED_AT_ONCE = 0xc00;

export function bytesToBase64(bytes: Uint8Array): string {
  const parts: string[] = [];
  for (let start = 0; start < bytes.length; start += ENCODED_AT_ONCE) {
    parts.push(encode(bytes.subarray(start, start + ENCODED_AT_ONCE)));
  }
  return parts.join('');
}

function encode(bytes: Uint8Array): string {
  const codes = new Uint8Array(Math.ceil(bytes.length / 3) * 4);
  for (let from = 0, to = 0; from < bytes.length; from += 3, to += 4) {
    const bits = (bytes[from]! << 16) | ((bytes[from + 1] ?? 0) << 8) | (bytes[from + 2] ?? 0);
    codes[to] = CODES[bits >> 18]!;
    codes[to + 1] = CODES[(bits >> 12) & 63]!;
    codes[to + 2] = CODES[(bits >> 6) & 63]!;
    codes[to + 3] = CODES[bits & 63]!;
  }
  const padding = (3 - (bytes.length % 3)) % 3;
  codes.fill('='.charCodeAt(0), codes.length - padding);
  return String.fromCharCode.apply(null, codes as unknown as number[]);
}

export function base64ToBytes(text: string): Uint8Array {
  const length = text.length - (text.endsWith('==') ? 2 : text.endsWith('=') ? 1 : 0);
  const bytes = new Uint8Array(Math.floor((length * 3) / 4));
  let seen = 0;
  let to = 0;
  for (let from = 0; from < length; from += 4) {
    let bits = 0;
    for (let next = from; next < from + 4; next++) {
      const digit = next < length ? (DIGITS[text.charCodeAt(next)] ?? NO_DIGIT) : 0;
      seen |= digit;
      bits = (bits << 6) | digit;
    }
    // Writes beyond the end of a typed array are ignored, which cuts off the padding.
    bytes[to++] = bits >> 16;
    bytes[to++] = bits >> 8;
    bytes[to++] = bits;
  }
  if (seen & NO_DIGIT) throw new Error('Not a base64 text');
  return bytes;
}
