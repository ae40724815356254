/** What every reader makes of a file. */
export interface ParsedDocument {
  text: string;
  /** Of a book from which text could be read, in reading order. */
  chapters?: DocumentChapter[];
  /** What a document itself calls its chapters, in reading order. */
  titles?: string[];
}

export interface DocumentChapter {
  title: string;
  content: string;
}
