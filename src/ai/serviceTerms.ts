/**
 * Services differ in what they take: one wants no temperature, another no such long answers, a third no stream. There is no
 * list of them: what a refusal names is sent another way, since a refusal costs nothing, and remembered.
 */
import { ServiceRefusal } from './ServiceRefusal.ts';

/** Fields with another value than ours; undefined leaves the field out. */
type Terms = ReadonlyMap<string, number | undefined>;

/** What each service and model has accepted, for as long as the program runs. */
const accepted = new Map<string, Terms>();

const DISPENSABLE = ['temperature', 'stream', 'stream_options', 'cache_control'];
const LIMITS = ['max_tokens', 'max_completion_tokens'];

/** Below this an answer is of no use. */
const SHORTEST_ANSWER = 1000;

export async function onItsTerms<T>(
  service: string,
  body: object,
  ask: (body: string) => Promise<T>,
): Promise<T> {
  let terms: Terms = accepted.get(service) ?? new Map();
  while (true) {
    const sent = JSON.stringify(body, (name, value) => (terms.has(name) ? terms.get(name) : value));
    try {
      const answer = await ask(sent);
      accepted.set(service, terms);
      return answer;
    } catch (error) {
      const changes = error instanceof ServiceRefusal ? termsOf(error, sent) : [];
      if (changes.length === 0) throw error;
      terms = new Map([...terms, ...changes]);
    }
  }
}

/** Outages, wrong keys and missing money have other numbers; 200 is a refusal that came as an answer. */
function termsOf({ status, texts }: ServiceRefusal, sent: string): [string, number | undefined][] {
  if (![200, 400, 422].includes(status)) return [];
  const named = DISPENSABLE.filter(
    (name) => sent.includes(`"${name}":`) && new RegExp(`\\b${name}\\b`).test(texts),
  );
  if (named.length > 0) return named.map((name) => [name, undefined]);
  const [, field = '', limit] = new RegExp(`"(${LIMITS.join('|')})":(\\d+)`).exec(sent) ?? [];
  if (!limit || !/token|length/i.test(texts)) return [];
  const lower = lowerLimit(Number(limit), texts);
  return lower === undefined || lower >= SHORTEST_ANSWER ? [[field, lower]] : [];
}

/**
 * One number beside ours is the service's limit. Several tell how much question and answer take together: then half of ours
 * may fit. Without any number the field itself is refused.
 */
function lowerLimit(limit: number, texts: string): number | undefined {
  const numbers = new Set(texts.match(/\b\d{4,6}\b/g)?.map(Number));
  if (numbers.size === 0) return undefined;
  const [named = limit, ...more] = [...numbers].filter((number) => number !== limit);
  return more.length === 0 && named < limit ? named : Math.floor(limit / 2);
}
