/**
 * A Chinese text with the words for its signs. On screen "−0.2" is read at a glance; a voice passes over the minus, or takes
 * it for a dash. What stands before a sign is looked at only where there is one, or a long text would be read again and again.
 */
const HAN = /\p{Script=Han}/u;
const BEFORE = '[\\p{L}\\p{N})²³%]\\s*';
const AFTER = '(?=\\s*[\\p{L}\\p{N}(√−-])';

const WORDS: [RegExp, string][] = [
  [/√(?=[\p{L}\p{N}(])/gu, '根号'],
  [/²(?<=[\p{L}\p{N})]²)/gu, '的平方'],
  [/³(?<=[\p{L}\p{N})]³)/gu, '的立方'],
  ...Object.entries({
    '−': '减',
    '\\+': '加',
    '×': '乘以',
    '÷': '除以',
    '±': '正负',
    '=': '等于',
    '≠': '不等于',
    '≈': '约等于',
    '≤': '小于等于',
    '≥': '大于等于',
  }).map(([sign, word]): [RegExp, string] => [
    new RegExp(`${sign}(?<=${BEFORE}${sign})${AFTER}`, 'gu'),
    word,
  ]),
];

/** Right behind a Chinese word it belongs to a name, as in "歼-20", unless that word or the number speaks of an amount. */
const NEGATIVE = [
  /[−-](?<![\p{L}\p{N})²³%]\s*[−-])(?=\d)/gu,
  /[−-](?<=\p{Script=Han}(?:−|\s+[−-]))(?=\d)/gu,
  /-(?<=[是为由从到至于在约达得取作回出入显呈带有成过和与或即比的当若设令填写数率值价温度压势位点标距差量额低高加减乘以去上]-)(?=\d)/gu,
  /-(?<=\p{Script=Han}-)(?=\d+(?:\.\d|\s?[°℃%元米度价]))/gu,
];

/** What lies between Chinese words: a formula, or "1918 - 1939" and "3 - 5". */
const PIECE = /(?:计算：?|等于|[^\p{Script=Han}，。；：！？、\n])+/gu;
const OPERATOR = /[=+×÷±≈≠≤≥√²³]|计算|等于/;
const SPACED_MINUS = / - (?<=[\p{L}\p{N})²³%|] - )(?=[\p{L}\p{N}(√|−-])/gu;
/** From one number, or amount as in "5°C - 9°C", to another. */
const RANGE = /\d\s?(?:[°℃%]C?|[a-z]{2,}|[gmsAVW])? - \d/;
/** In an equation, between a variable and something else, or before the result. */
const TIGHT_MINUS =
  /-(?:(?<=(?<!\p{L})[a-df-z]-|[)²³]-)(?=[\d(]|[a-z](?!\p{L}))|(?<=\d-)(?=[a-z](?!\p{L})|[\d.]+\s*=))/gu;

const CLAUSE = /[^，。；！？\n]+/g;
const MINUS_OF_WORDS =
  / - (?:(?<=\p{Script=Han} - )(?=[\p{L}\p{N}(])|(?<=[\p{L}\p{N})²³%] - )(?=\p{Script=Han}))/gu;

export function readSigns(text: string): string {
  if (!HAN.test(text)) return text;
  const signed = NEGATIVE.reduce((read, sign) => read.replace(sign, '负'), text);
  const subtracted = signed.replace(PIECE, readPiece).replace(CLAUSE, readEquation);
  return WORDS.reduce((read, [sign, word]) => read.replace(sign, word), subtracted);
}

function readPiece(piece: string): string {
  if (OPERATOR.test(piece)) return piece.replace(TIGHT_MINUS, '减').replace(SPACED_MINUS, '减');
  return RANGE.test(piece) ? piece : piece.replace(SPACED_MINUS, '减');
}

/** Between Chinese words it is a dash, unless they stand in an equation. */
function readEquation(clause: string): string {
  const equals = clause.indexOf('=');
  return equals < 0 ? clause : clause.slice(0, equals) + clause.slice(equals).replace(MINUS_OF_WORDS, '减');
}
