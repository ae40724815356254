/** Values in one call. A backup of a hundred thousand cards has as many; ten million empty objects would stop the host. */
const MOST_VALUES = 2_000_000;

const [QUOTE, BACKSLASH, COMMA, LIST, OBJECT] = Buffer.from('"\\,[{');

/** Parses a call that came from the network. */
export function parseCall(json: Buffer): unknown {
  if (countValues(json) > MOST_VALUES) throw new Error('请求里的内容太多');
  return JSON.parse(json.toString('utf8'));
}

/** Roughly, and a hundred times faster than parsing. */
function countValues(json: Buffer): number {
  let values = 0;
  let inText = false;
  for (let index = 0; index < json.length; index++) {
    const byte = json[index];
    if (byte === BACKSLASH) index++;
    else if (byte === QUOTE) inText = !inText;
    else if (!inText && (byte === COMMA || byte === LIST || byte === OBJECT)) values++;
  }
  return values;
}
