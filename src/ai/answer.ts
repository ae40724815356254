/** Reads what a model service sends back: a stream of events, or the whole answer in one piece. */
import type { Response } from 'undici';
import { parseWithoutSecret, withoutSecret } from '../base/withoutSecret.ts';
import { isRecord } from '../shared/looseValues.ts';
import type { TokenUsage } from '../shared/records/llmLog.ts';
import { ServiceRefusal, serviceWords } from './ServiceRefusal.ts';

export interface Answer {
  text: string;
  /** Why the model stopped, in the service's own word. */
  ending: string;
  token_usage: TokenUsage;
}

/** What one event brings. */
interface Piece {
  /** Goes on with the text. */
  text?: string;
  /** The text from its beginning. */
  whole?: string;
  ending?: string | null;
  /** Replaces the counts that came earlier. */
  usage?: object | null;
}

export interface AnswerForm<Event = never, Usage = never> {
  /** Null for an event that brings nothing of an answer. */
  read: (event: Event) => Piece | null;
  count: (usage: Usage) => TokenUsage;
}

/** In characters: more fits on no map, and not into memory if it never ends. */
const LONGEST = 20_000_000;

export const BROKEN_OFF = '模型服务的回答中途断了，请再试一次';

/** The key is taken out of all that comes back. */
export async function readAnswer(
  { ok, status, url, body }: Response,
  form: AnswerForm,
  key: string,
): Promise<Answer> {
  let text = '';
  let ending = '';
  let usage = {};
  let isFound = false;
  let isComplete = false;
  for await (const data of eventsOf(body)) {
    if (data === '[DONE]') {
      isComplete = true;
      continue;
    }
    const event = parsed(data, key);
    const piece = ok && isRecord(event) && !event.error ? form.read(event as never) : null;
    if (!piece) {
      // Events without words only keep the connection alive.
      if (ok && serviceWords(event) === '') continue;
      const refusal = new ServiceRefusal(url, status, event);
      throw text === '' ? refusal : new Error(refusal.message);
    }
    isFound = true;
    text = withinLimit(piece.whole || text + (piece.text ?? ''));
    ending = piece.ending || ending;
    usage = { ...usage, ...piece.usage };
    isComplete ||= piece.whole !== undefined || ending !== '';
  }
  if (!isFound) throw new Error(`${url} 给的不是模型的回答，请检查服务地址（Base URL，多数以 /v1 结尾）`);
  if (!isComplete) throw new Error(BROKEN_OFF);
  return { text: withoutSecret(text, key), ending, token_usage: form.count(usage as never) };
}

/** The data of each event; an answer in one piece is one. */
async function* eventsOf(body: Response['body']): AsyncGenerator<string> {
  let whole = '';
  let isStream = false;
  for await (const line of linesOf(body)) {
    if (line.startsWith('data:')) {
      isStream = true;
      yield line.slice('data:'.length).trim();
    } else if (!isStream) whole = withinLimit(whole + line);
  }
  if (!isStream) yield whole;
}

async function* linesOf(body: Response['body']): AsyncGenerator<string> {
  const decoder = new TextDecoder();
  let line = '';
  for await (const bytes of unbroken(body)) {
    const [first, ...more] = decoder.decode(bytes, { stream: true }).split('\n');
    line = withinLimit(line + first);
    for (const next of more) {
      yield line;
      line = next;
    }
  }
  yield line;
}

async function* unbroken(body: Response['body']): AsyncGenerator<Uint8Array> {
  try {
    yield* body ?? [];
  } catch (cause) {
    throw new Error(BROKEN_OFF, { cause });
  }
}

function withinLimit(text: string): string {
  if (text.length > LONGEST) throw new Error('模型的回答没完没了，已经停止接收，请换一个模型再试');
  return text;
}

function parsed(json: string, key: string): unknown {
  try {
    return parseWithoutSecret(json, key);
  } catch {
    return null;
  }
}

/** Some services give a text as a list of parts, of which the thoughts are no answer. */
export function plainText(content: unknown): string {
  if (typeof content === 'string') return content;
  const parts = Array.isArray(content) ? content : [];
  return parts.map((part) => (part.type === 'text' ? (part.text ?? '') : '')).join('');
}
