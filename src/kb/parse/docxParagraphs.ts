import { checkLength } from './document.ts';
import type { DocxNumbers } from './docxNumbers.ts';
import { headingLevel, isProgramFont, type ParagraphKind } from './docxStyles.ts';
import { formulaReader } from './formulaReader.ts';
import { raisedText } from './formulaText.ts';
import type { PrintedParagraph } from './headingsByLook.ts';
import { parseXml } from './xml.ts';

const BREAKS: Record<string, string> = { 'w:br': '\n', 'w:cr': '\n', 'w:tab': '\t' };
/** What was moved elsewhere, how a paragraph once looked, and the second form of a drawing's text for older programs. */
const LEFT_OUT = new Set(['w:moveFrom', 'w:pPrChange', 'mc:Fallback']);

/** Of notes at the foot of a page or at the end, both where they stand and where the text names them. */
const NOTE = /^w:(footnote|endnote)(Reference)?$/;

export interface Paragraph extends PrintedParagraph {
  /** Of a heading, 1 for the highest; 0 for all other text. */
  level: number;
  /** Lines of a program, which keep their blanks. */
  isProgram: boolean;
  /** The note that it stands in, else empty. */
  note: string;
  /** The notes that it names, each with its number in the text. */
  references: { mark: string; note: string }[];
}

const LINE_IN_CELL = '\v';

/** Half points, as files count them, where a text does not say otherwise. */
const USUAL_SIZE = 21;

/** A table is one paragraph, with a line for each row. The table of contents is left out: it is made of the headings. */
export function readParagraphs(
  xml: Uint8Array,
  styles: ReadonlyMap<string, ParagraphKind>,
  numbers: DocxNumbers,
): Paragraph[] {
  const paragraphs: Paragraph[] = [];
  let parts: string[] = [];
  let references: Paragraph['references'] = [];
  let referenceCount = 0;
  let note = '';
  let kind: ParagraphKind = 'text';
  /** Of the smallest letters. */
  let size = Number.POSITIVE_INFINITY;
  /** Of all letters so far; null before the first. */
  let inProgram: boolean | null = null;
  let cells = 0;
  /** Of an item. */
  let number = '';
  const endParagraph = () => {
    // Many programs stand in a frame, which is a table of one cell.
    const isProgram = inProgram === true && cells < 2 && typeof kind !== 'number';
    const text = parts.join('').replaceAll(LINE_IN_CELL, isProgram ? '\n' : ' ');
    const level = typeof kind === 'number' ? kind : 0;
    const last = paragraphs.at(-1);
    // A blank line in a program.
    if (text.trim() === '' && last?.isProgram) last.text += '\n';
    else if (text.trim() !== '' && kind !== 'contents') {
      const whole = isProgram ? text : (level > 0 ? '' : number) + text.trim();
      paragraphs.push({ text: whole, level, size, isProgram, note, references });
    }
    cells = 0;
    number = '';
    parts = [];
    references = [];
    kind = 'text';
    size = Number.POSITIVE_INFINITY;
    inProgram = null;
  };

  let formula: ReturnType<typeof formulaReader> | null = null;
  /** Null outside of what is shown as letters. */
  let letters: string | null = null;
  /** By its style. */
  let isProgramLine = false;
  let run = { isRaised: false, isBold: false, isProgram: false, size: USUAL_SIZE };
  /** Only inside a run is a tab a character; before it, it is a stop of the ruler. */
  let runs = 0;
  let tables = 0;
  /** How many parts stand before the open paragraph of a cell. */
  let before = 0;
  let list = { id: '', depth: 0 };
  let leftOut = 0;
  let length = 0;

  const open = (
    name: string,
    { 'w:val': value = '', 'w:id': id = '', 'w:ascii': ascii = '' }: Record<string, string>,
  ) => {
    if (name === 'w:t') letters = '';
    if (runs > 0 && Object.hasOwn(BREAKS, name)) parts.push(BREAKS[name]!);
    if (name === 'w:vertAlign') run.isRaised = value === 'superscript';
    if (name === 'w:b') run.isBold = !['0', 'false'].includes(value);
    if (name === 'w:sz') run.size = Number(value);
    if (name === 'w:rStyle' && styles.get(value) === 'program') run.isProgram = true;
    if (name === 'w:rFonts' && ascii !== '') run.isProgram = isProgramFont(ascii);
    const [, place, isReference] = NOTE.exec(name) ?? [];
    if (isReference) {
      const mark = raisedText(String(++referenceCount));
      parts.push(mark);
      references.push({ mark, note: place + id });
    } else if (place) note = place + id;
    if (name === 'w:p') before = parts.length;
    if (name === 'w:ilvl') list.depth = Number(value);
    if (name === 'w:numId') list.id = value;
    if (name === 'w:tbl') tables++;
    if (name === 'w:pStyle') isProgramLine = styles.get(value) === 'program';
    if (tables > 0) return;
    if (name === 'w:pStyle') kind = styles.get(value) ?? 'text';
    if (name === 'w:outlineLvl') kind = headingLevel(value);
  };
  const close = (name: string) => {
    if (name === 'w:t' && letters !== null) {
      parts.push(run.isRaised ? raisedText(letters) : letters);
      if (letters.trim() !== '') inProgram = inProgram !== false && run.isProgram;
      if (letters.trim() !== '') size = Math.min(size, run.size * (run.isBold ? 1.2 : 1));
      letters = null;
    }
    if (name === 'w:pPr') {
      number = numbers.next(list.id, list.depth);
      list = { id: '', depth: 0 };
    }
    if (name === 'w:tbl') tables--;
    if (name === 'w:tr') parts.push('\n');
    if (name === 'w:tc') cells++;
    if (name === 'w:p' && tables > 0) {
      if (number !== '' && inProgram !== true) parts.splice(before, 0, number.trimStart());
      number = '';
      parts.push(LINE_IN_CELL);
    } else if (name === 'w:p' || (name === 'w:tbl' && tables === 0)) endParagraph();
  };

  parseXml(xml, {
    onOpen: ({ name, attributes }) => {
      if (LEFT_OUT.has(name)) leftOut++;
      if (name === 'w:p') isProgramLine = false;
      if (name === 'w:r') {
        runs++;
        run = { isRaised: false, isBold: false, isProgram: isProgramLine, size: USUAL_SIZE };
      }
      if (leftOut > 0) return;
      if (name === 'm:oMath') formula ??= formulaReader();
      if (formula) formula.open(name.slice(name.indexOf(':') + 1), attributes['m:val']);
      else open(name, attributes);
    },
    onText: (text) => {
      length += text.length;
      checkLength(length);
      if (formula) formula.read(text);
      else if (letters !== null) letters += text;
    },
    onClose: ({ name }) => {
      if (name === 'w:r') runs--;
      if (LEFT_OUT.has(name)) leftOut--;
      else if (leftOut === 0) {
        formula?.close();
        if (!formula) close(name);
        if (name === 'm:oMath' && formula) {
          parts.push(formula.text());
          inProgram = false;
          formula = null;
        }
      }
    },
  });
  return paragraphs;
}
