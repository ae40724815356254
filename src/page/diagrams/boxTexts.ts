/**
 * The renderer drops each "<" and ">" from the texts in boxes: "n > 1?" would ask "n 1?". Signs that are as wide go
 * through it in their place.
 */
const STAND_INS: Record<string, string> = { '<': '˂', '>': '˃' };

const BOX_TEXT = /"[^"\n]*"|[[({](?!["[({])[^\])}\n]*[\])}]/g;
const TAG_OR_SIGN = /<\/?\w+\s*\/?>|[<>]/g;

export function hideSigns(source: string): string {
  return source.replace(BOX_TEXT, (text) => text.replace(TAG_OR_SIGN, (found) => STAND_INS[found] ?? found));
}

export function showSigns(svg: string): string {
  return svg.replaceAll('˂', '&lt;').replaceAll('˃', '&gt;');
}
