/**
 * Services differ in what they take: one wants no temperature, another no such long answers, a third no stream. There is no
 * list of them: what a refusal names is sent another way, since a refusal costs nothing, and remembered.
 */
import type { ChatMessage } from '../shared/records/prompt.ts';
import { BETWEEN_TEXTS } from './conversation.ts';
import { ServiceRefusal } from './ServiceRefusal.ts';

export interface RequestBody {
  messages: ChatMessage[];
  [field: string]: unknown;
}

/** Fields with another value than ours; undefined leaves the field out. */
type Terms = ReadonlyMap<string, number | undefined>;

/** What each service and model has accepted, for as long as the program runs. */
const accepted = new Map<string, Terms>();

const DISPENSABLE = ['temperature', 'stream', 'stream_options', 'cache_control'];
const LIMITS = ['max_tokens', 'max_completion_tokens'];

/** Then the user says it all. */
const NO_SYSTEM_MESSAGE = 'no system message';
const KNOWS_NO_SYSTEM = /system role|'system'|developer instruction|only user and assistant/i;

/** Below this an answer is of no use. */
const SHORTEST_ANSWER = 1000;
/** One that is cut since the money has run out is paid for nothing. */
const LONG_ANSWER = 8000;

export async function onItsTerms<T>(
  service: string,
  body: RequestBody,
  ask: (body: string) => Promise<T>,
): Promise<T> {
  let terms: Terms = accepted.get(service) ?? new Map();
  while (true) {
    const shown = terms.has(NO_SYSTEM_MESSAGE) ? saidByTheUser(body) : body;
    const sent = JSON.stringify(shown, (name, value) => (terms.has(name) ? terms.get(name) : value));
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

/** Outages and wrong keys have other numbers; so has missing money, unless the service says what it is enough for. */
function termsOf({ status, texts }: ServiceRefusal, sent: string): [string, number | undefined][] {
  const isAffordable = status === 402 && /fewer max_tokens/.test(texts);
  if (status !== 400 && status !== 422 && !isAffordable) return [];
  const named = DISPENSABLE.filter(
    (name) => sent.includes(`"${name}":`) && new RegExp(`\\b${name}\\b`).test(texts),
  );
  if (named.length > 0) return named.map((name) => [name, undefined]);
  if (sent.includes('"role":"system"') && KNOWS_NO_SYSTEM.test(texts))
    return [[NO_SYSTEM_MESSAGE, undefined]];
  const [, field = '', limit] = new RegExp(`"(${LIMITS.join('|')})":(\\d+)`).exec(sent) ?? [];
  if (!limit || !/token|length/i.test(texts)) return [];
  const lower = lowerLimit(Number(limit), texts);
  const shortest = isAffordable ? LONG_ANSWER : SHORTEST_ANSWER;
  return lower === undefined || lower >= shortest ? [[field, lower]] : [];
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

function saidByTheUser({ messages: [system, first, ...more], ...fields }: RequestBody): RequestBody {
  const content = system!.content + BETWEEN_TEXTS + first!.content;
  return { ...fields, messages: [{ role: 'user', content }, ...more] };
}
