import { raisedText } from './formulaText.ts';
import { ListNumbers, type ListStyles } from './ListNumbers.ts';
import { markOf } from './listItems.ts';
import { isProgram, programLines } from './programText.ts';

/** The text of a web page in the lines that a reader sees. */
export interface Page {
  lines: string[];
  /** The lines at which elements begin, by their ids. */
  places: ReadonlyMap<string, number>;
  /** The ranks of those that are headings, 1 for the highest. */
  headings: ReadonlyMap<number, number>;
  /** Lines that lead to other places of the book, as in its table of contents. */
  links: ReadonlySet<number>;
}

const LONG_BLANKS = /[ \t\r\n\f]{2,}|[\t\r\n\f]/g;
/** Between these a line break of the file stands for nothing. */
const WIDE = /[\u3000-\u9fff\uf900-\ufaff\uff00-\uffef]/;
/** Stands for a blank that is to be seen, and counts as a letter. */
const HARD_BLANK = '\ue000';
const HARD_BLANKS = /[ \ue000]+/g;
const INDENT = /^[ \ue000]{2}/;
/** A longer one is no value in a table, but the text of a page that a table lays out. */
const LONGEST_VALUE = 80;
/** Some lists have numbers in their text, and hide their own. */
const HAS_NUMBER = /[\d①-⑳一二三四五六七八九十]/;

/** Where a file breaks its lines is its own affair. Paragraphs between which it does so stand apart. */
export class PageWriter implements Page {
  readonly lines: string[] = [];
  readonly places = new Map<string, number>();
  readonly headings = new Map<number, number>();
  readonly links = new Set<number>();
  #isInLink = false;
  #line = '';
  #lastLetter = '';
  /** The blanks behind that letter. */
  #gap = '';
  #linkedLetters = 0;
  /** The first line of the open paragraph. */
  #start = 0;
  /** Of the open paragraph, when it is a heading; else 0. */
  #rank = 0;
  #isBehindRow = false;
  #isApart = false;
  #isIndented = false;
  /** Where the open cell of a table begins in its line, as long as it may hold only a value. */
  #cell: number | null = null;
  #raised: string | null = null;
  #program: string[] | null = null;
  readonly #lists: ListNumbers;
  /** Of the item that has no text yet. */
  #number = '';

  constructor(styles: ListStyles) {
    this.#lists = new ListNumbers(styles);
  }

  mark(id: string): void {
    this.places.set(id, this.lines.length);
  }

  write(text: string): void {
    if (text === '') return;
    if (this.#program) this.#program.push(text);
    else if (this.#raised !== null) this.#raised += text;
    else {
      const whole = text.includes('\xa0') ? text.replaceAll('\xa0', HARD_BLANK) : text;
      const letters = whole.trim();
      if (letters === '') {
        this.#gap += whole;
        return;
      }
      const start = whole.indexOf(letters);
      if (start > 0) this.#gap += whole.slice(0, start);
      this.#add(letters);
      this.#gap = whole.slice(start + letters.length);
    }
  }

  #add(text: string): void {
    const letters = text.replace(LONG_BLANKS, (blanks, at, whole) =>
      this.#blankFor(blanks, whole[at - 1], whole[at + blanks.length]),
    );
    if (this.#line === '') this.#beginLine(letters);
    else this.#line += this.#blankFor(this.#gap, this.#lastLetter, letters[0]!);
    this.#line += letters;
    this.#lastLetter = letters.at(-1)!;
    this.#gap = '';
    if (this.#isInLink) this.#linkedLetters += letters.length;
  }

  #blankFor(blanks: string, before = '', after = ''): string {
    if (blanks === '' || before === ' ') return '';
    // Headings are too short to be broken anywhere but at a blank.
    const isBroken = blanks.includes('\n') && this.#rank === 0;
    return isBroken && WIDE.test(before) && WIDE.test(after) ? '' : ' ';
  }

  #beginLine(letters: string): void {
    const isFirst = this.lines.length === this.#start;
    this.#standApart();
    if (isFirst) this.#start = this.lines.length;
    else if (!this.#gap.includes('\n') && INDENT.test(this.#gap + letters)) {
      this.#line = this.#gap;
      this.#isIndented = true;
    }
  }

  #standApart(): void {
    if (this.#isApart && this.lines.at(-1)) this.lines.push('');
    this.#isApart = false;
  }

  /** Where the text itself does so. */
  breakLine(): void {
    if (this.#program) this.#program.push('\n');
    else if (this.#line === '') this.#isApart = true;
    else this.#endLine();
  }

  #endLine(): void {
    this.closeRaised();
    const line = this.#isIndented ? this.#line : withPlainBlanks(this.#line);
    if (line.trim() !== '') {
      if (this.#rank > 0) this.headings.set(this.lines.length, this.#rank);
      if (this.#linkedLetters > this.#line.length / 2) this.links.add(this.lines.length);
      this.lines.push(line);
    } else if (this.#line !== '' || this.#gap.includes('\n')) this.#isApart = true;
    this.#line = '';
    this.#gap = '';
    this.#linkedLetters = 0;
  }

  /** `rank`: the next one is a heading. */
  endParagraph(rank = 0): void {
    if (this.#program) {
      if (!this.#program.at(-1)?.endsWith('\n')) this.#program.push('\n');
    } else if (this.#cell !== null && this.#line.length - this.#cell <= LONGEST_VALUE) this.#gap ||= ' ';
    else {
      this.#cell = null;
      this.#endLine();
      if (this.#isIndented) this.#endIndentedParagraph();
      this.#placeNumber();
      this.#start = this.lines.length;
      this.#rank = rank;
      this.#isBehindRow = false;
      this.#isInLink = false;
    }
  }

  /** Not every program is marked as one. */
  #endIndentedParagraph(): void {
    const text = this.lines.splice(this.#start).join('\n').replaceAll(HARD_BLANK, ' ');
    const lines = isProgram(text)
      ? programLines(text)
      : text.split('\n').map((line) => line.trim().replace(/ +/g, ' '));
    for (const line of lines) this.lines.push(line);
    this.#isIndented = false;
  }

  #placeNumber(): void {
    const line = this.lines[this.#start];
    if (line === undefined) return;
    // A heading is called as the table of contents calls it.
    if (this.#rank === 0 && !HAS_NUMBER.test(markOf(line))) this.lines[this.#start] = this.#number + line;
    this.#number = '';
  }

  openList(tag: string): void {
    this.endParagraph();
    this.#lists.open(tag);
  }

  closeList(): void {
    this.endParagraph();
    this.#lists.close();
  }

  openItem(tag: string): void {
    this.openRow();
    this.#number = this.#lists.next(tag);
    if (this.#cell === null || this.#number === '') return;
    this.write(this.#number);
    this.#number = '';
  }

  closeItem(): void {
    this.closeRow();
    this.#number = '';
  }

  /** Of a table or a list. They follow each other without a blank line. */
  openRow(): void {
    const isNext = this.#isBehindRow;
    this.endParagraph();
    if (isNext) this.#isApart = false;
  }

  closeRow(): void {
    this.endParagraph();
    this.#isBehindRow = true;
  }

  leaveCell(): this {
    this.#cell = null;
    return this;
  }

  openCell(): void {
    this.#cell = this.#line.length;
  }

  closeCell(): void {
    if (this.#cell === null) this.endParagraph();
    else if (this.#line !== '') {
      this.#line += ' ';
      this.#lastLetter = ' ';
    }
    this.#cell = null;
    this.#gap = '';
  }

  /** Into a link to another place of the book, or out of it. */
  follow(isInLink: boolean): void {
    this.#isInLink = isInLink;
  }

  openRaised(): void {
    if (!this.#program) this.#raised ??= '';
  }

  closeRaised(): void {
    const text = this.#raised?.trim();
    this.#raised = null;
    if (text) this.#add(raisedText(text));
  }

  openProgram(): void {
    this.#cell = null;
    this.endParagraph();
    this.#program ??= [];
  }

  closeProgram(): void {
    const text = this.#program?.join('') ?? '';
    this.#program = null;
    if (text.trim() === '') return;
    this.#standApart();
    if (this.#number !== '') this.lines.push(this.#number.trimEnd());
    this.#number = '';
    for (const line of programLines(text)) this.lines.push(line);
    this.#start = this.lines.length;
  }

  end(): Page {
    this.closeProgram();
    this.#cell = null;
    this.endParagraph();
    return this;
  }
}

function withPlainBlanks(line: string): string {
  return line.includes(HARD_BLANK) ? line.replace(HARD_BLANKS, ' ').trimStart() : line;
}
