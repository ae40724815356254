import { describe, expect, it } from 'vitest';
import {
  cleanLightPhrase,
  descriptionToDeckText,
  markdownToSlides,
  normalizeLight,
  normalizeSimulation,
  normalizeSlides,
  parseDeck,
  type Slide,
  serializeDeck,
} from './deck.ts';

const stored = (slide: object) => `{"__deck":1,"slides":[${JSON.stringify(slide)}]}`;

describe('stored decks', () => {
  it('turns Markdown into the stored form, keys in their fixed order', () => {
    expect(descriptionToDeckText('# 标题\n\n正文 $x^2$')).toBe(
      '{"__deck":1,"slides":[{"title":"标题","body":"# 标题\\n\\n正文 x²","narration":"标题 正文 x²",' +
        '"steps":[{"say":"标题 正文 x²","light":[]}]}]}',
    );
  });

  it('stores deck text as it stands, also when it is broken, and nothing for blank text', () => {
    expect(descriptionToDeckText('{"__deck" kaputt')).toBe('{"__deck" kaputt');
    expect(descriptionToDeckText(' \n ')).toBe('');
    expect(serializeDeck([{ title: ' ', body: '', steps: [{ say: ' ' }] }])).toBe('');
  });

  it.each([
    ['another version', '{"__deck":2,"slides":[{"title":"a"}]}'],
    ['no list', '{"__deck":1,"slides":{}}'],
    ['cut off', '{"__deck":1,'],
  ])('never shows the JSON of an unreadable deck as a slide: %s', (_, text) => {
    expect(parseDeck(text)).toEqual([]);
  });

  it('reads a deck whose prefix is spaced differently as Markdown', () => {
    expect(parseDeck('{ "__deck":1}')[0]?.body).toBe('{ "__deck":1}');
  });

  it('speaks the steps, and the narration or body only where there are none', () => {
    const narrated = parseDeck(
      ` ${stored({ title: '', body: '', narration: 'old', steps: [{ say: 'new' }] })}`,
    );
    expect(narrated[0]?.narration).toBe('new');
    const silent = parseDeck(stored({ title: '', body: '**bold** word', narration: '', steps: [] }));
    expect(silent[0]?.steps).toEqual([{ say: 'bold word', light: [] }]);
  });

  it('brings charts, simulations and what it does not know through a save, and drops broken ones without their step', () => {
    const chart = {
      type: 'bar',
      title: '',
      labels: ['a'],
      series: [{ name: '', values: [1] }],
      xTitle: '',
      yTitle: '',
    };
    const slides = normalizeSlides([
      {
        title: 't',
        steps: [
          { say: 'x', chart, simulation: '<p>1</p>', fromNewerVersion: [1] },
          { say: 'y', chart: { type: 'bar' } },
        ],
      },
    ])!;
    expect(slides[0]?.steps).toEqual([
      { say: 'x', light: [], chart, simulation: { html: '<p>1</p>' }, fromNewerVersion: [1] },
      { say: 'y', light: [] },
    ]);
    const text = serializeDeck(slides);
    expect(text).toContain('"simulation":"<p>1</p>"');
    expect(parseDeck(text)).toEqual(slides);
  });

  it('gives the same slides for the same text without parsing it again', () => {
    const text = stored({ title: 'kept' });
    expect(parseDeck(text)).toBe(parseDeck(text));
  });
});

describe('light phrases', () => {
  it.each<[unknown, string[]]>([
    ['一，二;三', ['一', '二', '三']],
    [
      [['a', ['b']], 7, { c: 1 }],
      ['a', 'b'],
    ],
    ['`code`', ['code']],
    ['[label](http://x)', ['label']],
    [null, []],
  ])('%j', (given, phrases) => expect(normalizeLight(given)).toEqual(phrases));

  it('survives lists nested beyond the stack', () => {
    let deep: unknown = 'x';
    for (let i = 0; i < 200_000; i++) deep = [deep];
    expect(normalizeLight(deep)).toEqual(['x']);
  });

  it('reads as the slide shows it', () => expect(cleanLightPhrase('**面积** $r^2$')).toBe('面积 r²'));
});

it('keeps simulations of up to 200 KiB', () => {
  const full = 'x'.repeat(200 * 1024);
  expect(normalizeSimulation(full)).toEqual({ html: full });
  expect(normalizeSimulation(`${full}x`)).toBeNull();
  expect(normalizeSimulation({ html: '  ' })).toBeNull();
});

describe('Markdown as slides', () => {
  const bodies = (slides: Slide[]) => slides.map((slide) => slide.body);

  it('fills slides up to 600 characters and never cuts a paragraph', () => {
    const [a, b, c] = ['a', 'b', 'c'].map((letter) => letter.repeat(250));
    expect(bodies(markdownToSlides(`${a}\n\n${b}\n\n${c}`))).toEqual([`${a}\n\n${b}`, c]);
    expect(bodies(markdownToSlides('x'.repeat(700)))).toEqual(['x'.repeat(700)]);
  });

  it('keeps a code block with blank lines and headings whole', () => {
    const code = `\`\`\`sh\n${'# comment\n\n'.repeat(70)}\`\`\``;
    expect(bodies(markdownToSlides(`intro\n\n${code}`))).toEqual(['intro', code]);
  });

  it('separates a heading from the line above it, and titles the slide with the first heading', () => {
    const [slide] = markdownToSlides('## one\ntext\n## two\nmore');
    expect(slide).toMatchObject({ title: 'one', body: '## one\ntext\n\n## two\n\nmore' });
  });
});
