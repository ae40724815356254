/**
 * A model that got stuck writes the same few marks until its answer is full. Whoever reads such a text, or finds it in a
 * document, must need twice the time for twice the length, not four times as much: the page or the host stands still
 * meanwhile.
 */
import { expect, it } from 'vitest';
import { extractJsonObject } from '../../ai/jsonSalvage.ts';
import { readStructuredReply } from '../../ai/structuredReply.ts';
import { readDeck } from '../../shared/deck.ts';
import { latexToUnicode } from '../../shared/latex.ts';
import { splitRecallUnits } from '../../shared/recallUnits.ts';
import { splitSubtitles } from '../../shared/sentences.ts';
import { markdownToSpeechText } from '../../shared/speechText.ts';
import { layoutMarkdownDocument } from '../canvas/markdown/document.ts';
import { maskRecallContent } from '../canvas/recallMask.ts';
import { useSquareFont } from '../canvas/text/measurer.fixture.ts';
import { markdownToRawHtml, typedToRawHtml } from '../ui/markdown/parser.ts';
import { splitSpeechSentences, stripMarkdownForSpeech } from '../voice/speechText.ts';
import { stripMarkdownForSubtitle } from './playback/dock/subtitleText.ts';

const READERS: Record<string, (text: string) => unknown> = {
  'stored deck': (text) => readDeck(JSON.stringify({ __deck: 1, slides: [slideOf(text)] })),
  'deck of Markdown': readDeck,
  'spoken text': markdownToSpeechText,
  'subtitle lines': splitSubtitles,
  'subtitle without marks': stripMarkdownForSubtitle,
  'reply to speak': (text) => splitSpeechSentences(stripMarkdownForSpeech(text)),
  'recall units': splitRecallUnits,
  'masked card': (text) => maskRecallContent(text, ['甲']),
  formula: latexToUnicode,
  'reply with JSON in it': extractJsonObject,
  'fenced reply': (text) => readStructuredReply(`\`\`\`\n${text}`, {}),
  'HTML of Markdown': (text) => markdownToRawHtml(text, true),
  'what a learner has typed': typedToRawHtml,
  'card on the canvas': (text) => layoutMarkdownDocument(text, 320),
};

function slideOf(text: string) {
  return { title: text, body: text, steps: [{ say: text, light: [text] }] };
}

const REPEATED = [
  ...[
    '[',
    '![',
    '[a](',
    '[](()',
    '[[a]',
    '\\[',
    '<a ',
    '<!--',
    '`` \\',
    '```\n',
    '~a',
    '_*a',
    '*1.',
    '**甲 *a',
    '甲*',
  ],
  ...[
    '> ',
    '- ',
    '1. ',
    '>\na\n> ',
    '\n|-|\n* ',
    '|a',
    '-',
    '#',
    '\n',
    '\t',
    ' ',
    '。',
    '，',
    '”',
    '👍',
    'a',
    'é',
  ],
  ...['$', '$x', '\\(', 'x^{', '\\frac{', '\\sqrt[', '\\text', '{', '{}', '}{', '{"a":', '"'],
];
const TEXTS: [string, (length: number) => string][] = [
  ...REPEATED.map((marks): [string, (length: number) => string] => [
    marks,
    (length) => `${marks.repeat(length / marks.length)}x`,
  ]),
  ['a gap in a line', (length) => `a${' '.repeat(length)}b`],
  ['a long line of code', (length) => `\`\`\`js\n${'a👍'.repeat(length / 3)}`],
  ['a list in a list in a list …', (length) => nestedList(Math.sqrt(length))],
];

function nestedList(levels: number): string {
  return Array.from({ length: levels }, (_, level) => `${'  '.repeat(level)}- a\n`).join('');
}

const SHORT = 2_000;
const TIMES_LONGER = 8;
/** One long text against as many short ones: a quadratic reader takes eight times as long for it. */
const MAX_RATIO = 4;
/** In milliseconds. Nobody notices less, and it is too little to compare. */
const SHORTEST_TIME = 10;
/** For how long a suspect reader may show that only the computer was busy. */
const LONGEST_TRIAL = 2_000;

it.each(Object.entries(READERS))(
  'reads repeated marks in a time that grows with their number: %s',
  (_, read) => {
    useSquareFont();
    expect(TEXTS.find(([, text]) => isQuadratic(read, text))?.[0]).toBeUndefined();
  },
);

/** The least time that each has taken counts. */
function isQuadratic(read: (text: string) => unknown, text: (length: number) => string): boolean {
  let [shortTime, longTime] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY];
  for (let spent = 0, end = 0; spent < LONGEST_TRIAL; spent += longTime + shortTime) {
    // Each text ends in another way, since some readers remember what they have read.
    const fresh = (length: number) => `${text(length)}${end++}`;
    const long = fresh(SHORT * TIMES_LONGER);
    longTime = Math.min(
      longTime,
      processorTime(() => read(long)),
    );
    if (longTime < SHORTEST_TIME) return false;
    const shorts = Array.from({ length: TIMES_LONGER }, () => fresh(SHORT));
    shortTime = Math.min(
      shortTime,
      processorTime(() => {
        for (const short of shorts) read(short);
      }),
    );
    if (longTime < shortTime * MAX_RATIO) return false;
  }
  return true;
}

/** Without the time in which the computer did something else. */
function processorTime(run: () => void): number {
  const before = process.cpuUsage();
  run();
  return process.cpuUsage(before).user / 1000;
}
