/** Vectors as an embedding service gives them: texts that share runs of three characters lie close to one another. */

const DIMENSIONS = 1024;
const WINDOW = 3;

export function answerEmbeddingRequest({ input }: { input: string | string[] }) {
  return { data: [input].flat().map((text, index) => ({ index, embedding: embed(text) })) };
}

function embed(text: string): number[] {
  const vector = new Array<number>(DIMENSIONS).fill(0);
  for (let at = 0; at === 0 || at + WINDOW <= text.length; at++) {
    vector[hash(text.slice(at, at + WINDOW)) % DIMENSIONS]! += 1;
  }
  return vector;
}

function hash(text: string): number {
  let value = 0;
  for (let i = 0; i < text.length; i++) value = (Math.imul(value, 31) + text.charCodeAt(i)) >>> 0;
  return value;
}
