/** Programs are printed in fonts whose letters are all equally wide. Few files say which those are. */
import { CHINESE, plainProgram } from './characters.ts';
import { baseOf, isWord, leftOf, type PdfText, type Row, rightOf } from './rows.ts';

const PLAIN_WORDS = /^(?=.*[a-z])[ -~]{2,}$/i;
/** How far the widths of equally wide letters can lie apart, times the size. */
const TOLERANCE = 0.004;
/** So many different words are hardly equally wide by chance. */
const FEWEST_WORDS = 3;
/** Blanks within a sentence can be wider than in the rest. */
const MOST_OTHERS = 0.1;
/** Times the size. In some Chinese fonts all signs are as wide as high. */
const WIDEST_LETTER = 0.7;

interface Font {
  /** Of a letter, times the size. */
  width: number;
  words: Set<string>;
  count: number;
  others: number;
}

/** Learns from page to page. */
export class FixedFonts {
  readonly #fonts = new Map<string, Font>();

  read(pieces: readonly PdfText[]): void {
    for (const { str, width, height, fontName } of pieces) {
      if (!PLAIN_WORDS.test(str)) continue;
      const letter = width / str.length / height;
      const font = this.#fonts.get(fontName) ?? { width: letter, words: new Set(), count: 0, others: 0 };
      this.#fonts.set(fontName, font);
      font.count++;
      if (Math.abs(font.width - letter) > TOLERANCE) font.others++;
      else if (font.words.size < FEWEST_WORDS) font.words.add(str);
    }
  }

  /** Of each letter of a piece; 0 when they differ. */
  letterWidth({ fontName, height }: PdfText): number {
    const { width = 0, words, count = 0, others = 0 } = this.#fonts.get(fontName) ?? {};
    const isFixed = words?.size === FEWEST_WORDS && others < MOST_OTHERS * count && width < WIDEST_LETTER;
    return isFixed ? width * height : 0;
  }
}

const COMMENT = /^(?:#|\/[/*]|\*|--|%|;|["']|<!)/;

/** A line as it stands in a program. */
export interface ProgramLine {
  /** With as many blanks between its words as there is room for. */
  text: string;
  /** How wide each letter is. */
  letter: number;
}

/** Null for a line that can belong to no program. */
export function readProgramLine(row: Row, fonts: FixedFonts): ProgramLine | null {
  const words = row.filter(isWord);
  // Some listings number their lines.
  const [first] = (/^\d+$/.test(words[0]!.str) && words.length > 1 ? words.slice(1) : words) as [PdfText];
  const letter = fonts.letterWidth(first);
  let [plain, chinese] = [0, 0];
  for (const word of words) {
    const isFixed = fonts.letterWidth(word) > 0;
    const isRaised = Math.abs(baseOf(word) - baseOf(first)) > 0.1 * word.height;
    if (isRaised || (!isFixed && /[a-z]/i.test(word.str))) return null;
    const wide = word.str.split(CHINESE).length - 1;
    chinese += wide;
    if (isFixed) plain += word.str.length - wide;
  }
  if (letter === 0 || (plain <= chinese && !COMMENT.test(first.str))) return null;
  const text = words.reduce((before, word, at) => {
    const gap = at === 0 ? 0 : leftOf(word) - rightOf(words[at - 1]!);
    return before + ' '.repeat(Math.max(0, Math.round(gap / letter))) + withRealBlanks(word);
  }, '');
  return { text: plainProgram(text), letter };
}

/** Chinese characters can be set a little apart, to stand below the letters of other lines. */
function withRealBlanks({ str, width, height }: PdfText): string {
  const letters = str.replaceAll(' ', '');
  const isChinese = letters.split(CHINESE).length > letters.length;
  const blank = (width / height - letters.length) / (str.length - letters.length);
  return isChinese && blank < 0.2 ? letters : str;
}
