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
  /** Where it stands in the book's table of contents, if at all: the lowest number is the highest. */
  level?: number | undefined;
  /** The same text, when it holds several entries of that. */
  sections?: DocumentChapter[];
}

/** For a chapter whose title is not known: its place among the others. */
export function placeTitle(place: number): string {
  return `章节 ${place}`;
}

export function isPlaceTitle(title: string): boolean {
  return /^章节 \d+$/.test(title);
}

/** Says in a whole sentence why a file gives no text; all other failures are told with the library's own words. */
export class UnreadableFile extends Error {}

/** More than a hundred thick books. A small file that holds more was made to do harm, or by mistake. */
const MOST_CHARACTERS = 20_000_000;

/** To be asked while a text grows: what comes of it is larger still. */
export function checkLength(characters: number): void {
  if (characters > MOST_CHARACTERS) throw new UnreadableFile('这份文件超过 2000 万字，拆成几份再上传');
}
