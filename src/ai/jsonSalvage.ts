/** Saves what can be saved of a reply that should have been a JSON object and isn't. */
import { asText } from '../shared/looseValues.ts';
import { parseModelJson } from './modelJson.ts';
import { type JsonSchema, withoutQuotes } from './structuredReply.ts';

interface Span {
  start: number;
  /** Position of the closing brace. */
  end: number;
}

/** The object that is there, with something to say in it if any of its texts will do. */
export function salvageReply(text: string, schema?: JsonSchema): Record<string, unknown> | null {
  const found = extractJsonObject(text, schema);
  if (!found) return null;
  const reply = typeof found.reply === 'string' ? found.reply : longestText(found);
  if (reply === '') return found;
  return { ...found, reply, answer: typeof found.answer === 'string' ? found.answer : reply };
}

function longestText({ node_proposals: proposals, reason }: Record<string, unknown>): string {
  const texts = (Array.isArray(proposals) ? proposals : [])
    .flatMap((proposal) => [proposal?.description, proposal?.content])
    .filter((text): text is string => typeof text === 'string');
  const longest = texts.reduce((best, text) => (text.length > best.length ? text : best), '');
  return longest || asText(reason);
}

/** The longest JSON object that stands in the text by itself, not as a value inside a larger structure. */
export function extractJsonObject(
  source: string | null | undefined,
  schema: JsonSchema = {},
): Record<string, unknown> | null {
  const text = (source ?? '').trim();
  const spans = outermostSpans(text).filter((span) => standsAlone(text, span));
  spans.sort((a, b) => b.end - b.start - (a.end - a.start));
  for (const { start, end } of spans) {
    try {
      return withoutQuotes(parseModelJson(text.slice(start, end + 1)), schema) as Record<string, unknown>;
    } catch {
      // The next one may parse.
    }
  }
  return null;
}

/** From a brace to the one that closes it, without those that lie inside another pair. */
function outermostSpans(text: string): Span[] {
  const spans: Span[] = [];
  const open: number[] = [];
  let inString = false;
  for (let i = 0; i < text.length; i++) {
    const char = text[i];
    if (inString) {
      if (char === '\\') i++;
      else if (char === '"') inString = false;
    } else if (char === '"') inString = true;
    else if (char === '{') open.push(i);
    else if (char === '}' && open.length > 0) {
      const start = open.pop()!;
      while (spans.length > 0 && spans.at(-1)!.start > start) spans.pop();
      spans.push({ start, end: i });
    }
  }
  return spans;
}

function standsAlone(text: string, { start, end }: Span): boolean {
  let before = start - 1;
  while (before >= 0 && isSpace(text[before]!)) before--;
  let after = end + 1;
  while (after < text.length && isSpace(text[after]!)) after++;
  return !'[,:'.includes(text[before] ?? ' ') && !',:}'.includes(text[after] ?? ' ');
}

function isSpace(char: string): boolean {
  return char.trim() === '';
}
