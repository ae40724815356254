/** Which parts of a slide light up while a step of it is spoken. */
import { withoutMarks } from '../../shared/deck.ts';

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
  return lit !== null && textContainsAnyTerm(withoutMarks(text), lit.now);
}

/** Which lines of a program or a drawing are lit. A phrase may reach over several. */
export function litLines(lines: readonly string[], lit: LitTerms | null): boolean[] {
  const isLit = lines.map(() => false);
  const texts = lit ? lines.map(withoutMarks) : [];
  for (const phrase of lit?.now ?? []) {
    const parts = phrase.split('\n').map((part) => part.trim());
    for (let from = 0; from + parts.length <= texts.length; from++) {
      const stands = parts.every((part, index) => texts[from + index]!.includes(part));
      if (stands) isLit.fill(true, from, from + parts.length);
    }
  }
  return isLit;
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
