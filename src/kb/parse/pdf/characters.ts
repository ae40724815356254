import { accented } from '../formulaText.ts';

/**
 * PDF files store shapes, and the way back to characters goes wrong in known ways: common characters come as the radicals
 * that look the same, a line stretched to the full width as single characters, and an accent before its letter. No search
 * would find any of them.
 */
const RADICALS = '⺟⺠⻁⻄⻅⻆⻉⻋⻑⻓⻔⻘⻙⻚⻛⻜⻝⻢⻣⻤⻥⻦⻧⻨⻩⻬⻮⻰⻳';
const CHARACTERS = '母民虎西见角贝车长长门青韦页风飞食马骨鬼鱼鸟卤麦黄齐齿龙龟';

/** A character or a mark, as wide as high. */
export const CHINESE = /[\u3000-\u9fff\uff00-\uffef]/;
const { source: WIDE } = CHINESE;
const STRETCHED_LINE = new RegExp(`(?<!${WIDE})(?:${WIDE} ){3,}${WIDE}(?!${WIDE})`, 'g');

/** Behind a letter of a formula only a blank tells that it belongs to the next one. */
const ACCENT_BEFORE =
  /(?:(?<!\p{L})([\u0300-\u036f\u20d0-\u20ff])(\s*)|(?<=[\p{sc=Han}\u{1d400}-\u{1d7ff}])([\u0300-\u036f\u20d0-\u20ff])(\s+))(\p{L})/gu;

export function plainCharacters(text: string): string {
  return withoutRadicals(text)
    .replace(STRETCHED_LINE, (line) => line.replaceAll(' ', ''))
    .replace(/\^?([¯‾ˆ˜˙ˇ])\s*(\p{L})/gu, (_, sign, letter) => accented(letter, sign)!)
    .replace(ACCENT_BEFORE, '$2$4$5$1$3');
}

/** Programs have no accents, but signs that look like some, and outside of Chinese comments no curly quotation marks. */
export function plainProgram(text: string): string {
  const plain = withoutRadicals(text).replaceAll('ˆ', '^').replaceAll('˜', '~');
  return CHINESE.test(plain) ? plain : plain.replaceAll('’', "'").replace(/[“”]/g, '"');
}

function withoutRadicals(text: string): string {
  return (
    text
      // The full-text index sees nothing behind it.
      .replaceAll('\0', '')
      .replace(/[\u2e80-\u2ef3]/g, (radical) => CHARACTERS[RADICALS.indexOf(radical)] ?? radical)
      .replace(/[\u2f00-\u2fd5]/g, (radical) => radical.normalize('NFKC'))
  );
}
