/** Tells by their sentences whether two texts of a book are the same one. */

/** By their letters alone: signs, blanks and lines are read a little better with each version. */
export function sentencesOf(text: string): string[] {
  return text
    .split(/[。！？.!?]|\n\s*\n/)
    .flatMap((sentence) => sentence.replace(/[^\p{L}\p{N}]/gu, '') || []);
}

export function isMostlyIn(known: ReadonlySet<string>, sentences: readonly string[]): boolean {
  return sentences.filter((sentence) => known.has(sentence)).length > sentences.length / 2;
}
