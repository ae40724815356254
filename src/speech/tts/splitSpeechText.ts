/** The strongest first. */
const BREAKS = [/[。！？；!?;\n]/, /[，、：,:]/, / /];

/**
 * Cuts a text into pieces that one request can take, after a mark where there is one. Joined, the pieces are the text.
 * Characters are whole code points.
 */
export function splitSpeechText(
  text: string,
  limit: number,
  weightOf: (character: string) => number = () => 1,
): string[] {
  const pieces: string[] = [];
  let rest = [...text];
  while (rest.length > 0) {
    const window = rest.slice(0, countWithin(rest, limit, weightOf));
    const end = window.length === rest.length ? rest.length : pieceEnd(window);
    pieces.push(rest.slice(0, end).join(''));
    rest = rest.slice(end);
  }
  return pieces;
}

function countWithin(characters: string[], limit: number, weightOf: (character: string) => number): number {
  let weight = 0;
  const over = characters.findIndex((character) => {
    weight += weightOf(character);
    return weight > limit;
  });
  return over < 0 ? characters.length : over;
}

function pieceEnd(window: string[]): number {
  const last = BREAKS.map((mark) => window.findLastIndex((character) => mark.test(character)));
  const at = last.find((index) => index >= 0) ?? 0;
  return at > 0 ? at + 1 : window.length;
}

const WIDE = /[\u3040-\u30ff\u3400-\u4dbf\u4e00-\u9fff]/;

/** Chinese and Japanese characters take twice the time of a letter. */
export function speechWeight(character: string): number {
  return WIDE.test(character) ? 2 : 1;
}
