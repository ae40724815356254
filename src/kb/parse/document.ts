/** What every reader makes of a file. */
export interface ParsedDocument {
  text: string;
  /** Of a book from which text could be read, in reading order. */
  chapters?: DocumentChapter[];
}

export interface DocumentChapter {
  title: string;
  content: string;
}
