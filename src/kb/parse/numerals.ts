/** How the items of a list are counted, where its file leaves that to whoever shows it. */

const latin = (number: number): string =>
  number > 26 ? latin(Math.floor((number - 1) / 26)) + latin(((number - 1) % 26) + 1) : letterOf(number);

const letterOf = (number: number) => String.fromCharCode(0x60 + number);

const ROMAN = Object.entries({ c: 100, xc: 90, l: 50, xl: 40, x: 10, ix: 9, v: 5, iv: 4, i: 1 });

const roman = (number: number): string => {
  const [sign, value] = ROMAN.find((each) => each[1] <= number) ?? ['', 0];
  return sign && sign + roman(number - value);
};

const DIGITS = '〇一二三四五六七八九';

const chinese = (number: number): string => {
  const [tens, ones] = [Math.floor(number / 10), number % 10];
  const before = tens > 1 ? DIGITS[tens]! : '';
  return before + (tens > 0 ? '十' : '') + (ones > 0 ? DIGITS[ones]! : '');
};

const circled = (number: number) => (number > 20 ? String(number) : String.fromCharCode(0x245f + number));

const upper = (numeral: (number: number) => string) => (number: number) => numeral(number).toUpperCase();

/** By the names that web pages and Word files give them. */
const NUMERALS = new Map<string, (number: number) => string>([
  ...['a', 'lower-alpha', 'lower-latin', 'lowerLetter'].map((name) => [name, latin] as const),
  ...['A', 'upper-alpha', 'upper-latin', 'upperLetter'].map((name) => [name, upper(latin)] as const),
  ...['i', 'lower-roman', 'lowerRoman'].map((name) => [name, roman] as const),
  ...['I', 'upper-roman', 'upperRoman'].map((name) => [name, upper(roman)] as const),
  ...['chineseCounting', 'chineseCountingThousand', 'japaneseCounting', 'cjk-ideographic'].map(
    (name) => [name, chinese] as const,
  ),
  ...['decimalEnclosedCircle', 'decimalEnclosedCircleChinese'].map((name) => [name, circled] as const),
]);

/** Longer lists than of so many items are counted in digits. */
const HIGHEST = 99;

export function numeralOf(number: number, form: string): string {
  const numeral = number > 0 && number <= HIGHEST ? NUMERALS.get(form) : undefined;
  return numeral?.(number) ?? String(number);
}

const DEEPEST = 4;

/** Of an item in a list that stands in so many others. */
export function indentOf(depth: number): string {
  return '   '.repeat(Math.min(DEEPEST, depth));
}
