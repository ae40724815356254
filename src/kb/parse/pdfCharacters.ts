/**
 * PDF files store shapes, and the way back to characters goes wrong in known ways: common characters come as the radicals
 * that look the same, and a line stretched to the full width as single characters. No search would find either.
 */
const RADICALS = '⺟⺠⻁⻄⻅⻆⻉⻋⻑⻓⻔⻘⻙⻚⻛⻜⻝⻢⻣⻤⻥⻦⻧⻨⻩⻬⻮⻰⻳';
const CHARACTERS = '母民虎西见角贝车長长门青韦页风飞食马骨鬼鱼鸟卤麦黄齐齿龙龟';

const STRETCHED_LINE =
  /(?<![\u3000-\u9fff\uff00-\uffef])(?:[\u3000-\u9fff\uff00-\uffef] ){3,}[\u3000-\u9fff\uff00-\uffef](?![\u3000-\u9fff\uff00-\uffef])/g;

export function plainCharacters(text: string): string {
  return (
    text
      // The full-text index sees nothing behind it.
      .replaceAll('\0', '')
      .replace(/[\u2e80-\u2ef3]/g, (radical) => CHARACTERS[RADICALS.indexOf(radical)] ?? radical)
      .replace(/[\u2f00-\u2fd5]/g, (radical) => radical.normalize('NFKC'))
      .replace(STRETCHED_LINE, (line) => line.replaceAll(' ', ''))
  );
}
