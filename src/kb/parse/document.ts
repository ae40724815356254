/** What every reader makes of a file. */
export interface ParsedDocument {
  text: string;
  /** Of a book from which text could be read, in reading order. */
  chapters?: DocumentChapter[];
  /** What a document itself calls its chapters, in reading order. */
  titles?: string[];
  /** What of the file could not be read, for its owner; empty for nothing. */
  notice?: string;
}

export interface DocumentChapter {
  title: string;
  content: string;
  /** The title of the chapter of which it is a section. */
  within?: string | undefined;
}

export function lengthOf(chapters: readonly DocumentChapter[]): number {
  return chapters.reduce((sum, { content }) => sum + content.length, 0);
}

/** Its text, under its title, which it can have with a number. */
export function withTitle({ title, content }: DocumentChapter): string {
  const [line = ''] = content.split('\n', 1);
  return line.includes(title) || isPlaceTitle(title) ? content : `${title}\n\n${content}`;
}

/** For a chapter whose title is not known: its place among the others. */
export function placeTitle(place: number): string {
  return `章节 ${place}`;
}

export function isPlaceTitle(title: string): boolean {
  return /^章节 \d+$/.test(title);
}

/** Says to its owner why a file gives no text. */
export class UnreadableFile extends Error {}

/** What the libraries say of it stands in the log. */
export const DAMAGED_FILE = '这份文件打不开，可能已损坏或没下载完整';

/** More than a hundred thick books. A small file that holds more was made to do harm, or by mistake. */
const MOST_CHARACTERS = 20_000_000;

/** To be asked while a text grows: what comes of it is larger still. */
export function checkLength(characters: number): void {
  if (characters > MOST_CHARACTERS)
    throw new UnreadableFile(`这份文件超过 ${MOST_CHARACTERS / 10_000} 万字，拆成几份再上传`);
}
