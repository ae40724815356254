/** Which parts of a slide light up while a step of it is spoken. */

/** The phrases to light now; where nothing is lit there is no record. */
export interface LitTerms {
  now: readonly string[];
}

/** The phrases of one step, from the list of every step's phrases. */
export function litTermsAt(
  groups: readonly (readonly string[])[] | null | undefined,
  step: number,
): LitTerms | null {
  const now = (groups?.[step] ?? []).filter(Boolean);
  return now.length > 0 ? { now } : null;
}

/** Phrases quote the slide, so they count exactly as written. */
export function textContainsAnyTerm(text: string, phrases: readonly string[]): boolean {
  return phrases.some((phrase) => phrase !== '' && text.includes(phrase));
}

export function textMatchesLit(text: string, lit: LitTerms | null): boolean {
  return lit !== null && textContainsAnyTerm(text, lit.now);
}

const isWordCharacter = (char: string | undefined) => char !== undefined && /[A-Za-z0-9]/.test(char);

/** Whether a phrase stands in the text as a word of its own, as node names do in the ids of a diagram. */
export function matchesWholeWord(text: string, phrase: string): boolean {
  if (!phrase) return false;
  for (let at = text.indexOf(phrase); at >= 0; at = text.indexOf(phrase, at + 1)) {
    if (!isWordCharacter(text[at - 1]) && !isWordCharacter(text[at + phrase.length])) return true;
  }
  return false;
}
