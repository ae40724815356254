/**
 * A Chinese text with the words for its signs. On screen "−0.2" is read at a glance; a voice passes over the minus, or takes
 * it for a dash.
 */
const HAN = /\p{Script=Han}/u;
const BEFORE = '(?<=[\\p{L}\\p{N})²³%]\\s*)';
const AFTER = '(?=\\s*[\\p{L}\\p{N}(√−-])';

const WORDS: [RegExp, string][] = [
  [/√(?=[\p{L}\p{N}(])/gu, '根号'],
  [/(?<=[\p{L}\p{N})])²/gu, '的平方'],
  [/(?<=[\p{L}\p{N})])³/gu, '的立方'],
  [/(?<![\p{L}\p{N})²³%]\s*)[−-](?=\d)/gu, '负'],
  [/(?<=\p{Script=Han}\s*)[−-](?=\d)/gu, '负'],
  ...Object.entries({
    '−': '减',
    // Between Chinese words it is a dash, unless they stand in an equation.
    '(?:(?<!\\p{Script=Han}) - (?!\\p{Script=Han})|(?<==.*) - )': '减',
    '\\+': '加',
    '×': '乘以',
    '÷': '除以',
    '±': '正负',
    '=': '等于',
    '≠': '不等于',
    '≈': '约等于',
    '≤': '小于等于',
    '≥': '大于等于',
  }).map(([sign, word]): [RegExp, string] => [new RegExp(`${BEFORE}${sign}${AFTER}`, 'gu'), word]),
];

export function readSigns(text: string): string {
  if (!HAN.test(text)) return text;
  return WORDS.reduce((read, [sign, word]) => read.replace(sign, word), text);
}
