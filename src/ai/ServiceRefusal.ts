/** A model service that refuses to answer: what it says, and what the user is told. */
import { mapBuiltinError } from '../builtin/BuiltinApiError.ts';
import { builtinApiBase } from '../builtin/serviceAddress.ts';
import { shorten } from '../shared/cutText.ts';
import { isRecord } from '../shared/looseValues.ts';
import { adviceOnModel, isAboutText } from './advice.ts';

export class ServiceRefusal extends Error {
  readonly status: number;
  /** All that it says, codes and ids left out. */
  readonly texts: string;
  /** Another text may be taken. */
  readonly isAboutText: boolean;

  constructor(url: string, status: number, reply: unknown) {
    const ownStatus = status < 300 ? innerStatus(reply) : status;
    super(explain(url, ownStatus, reply));
    this.status = ownStatus;
    this.texts = textsIn(reply).join('\n');
    this.isAboutText = isAboutText(serviceWords(reply));
  }
}

/** A stream has begun with status 200 when its service fails; then the status of the failure stands inside. */
function innerStatus(reply: unknown): number {
  const error = isRecord(reply) && isRecord(reply.error) ? reply.error : {};
  return Number(error.code) >= 400 ? Number(error.code) : 200;
}

function explain(url: string, status: number, reply: unknown): string {
  if (url.startsWith(`${builtinApiBase()}/`)) return mapBuiltinError(status, reply).plainMessage;
  const words = serviceWords(reply);
  const quoted = [status >= 300 && `HTTP ${status}`, shorten(words, 300)].filter(Boolean).join('：');
  return `${adviceOnModel(url, status, words)}（${quoted}）`;
}

/** Where services put what a person should read. */
const PLACES = ['error', 'message', 'msg', 'detail', 'base_resp', 'status_msg'];

export function serviceWords(reply: unknown): string {
  if (typeof reply === 'string') return reply;
  if (typeof reply !== 'object' || reply === null) return '';
  const inner = Array.isArray(reply)
    ? reply
    : PLACES.map((place) => (reply as Record<string, unknown>)[place]);
  return inner.map(serviceWords).find((words) => words !== '') ?? '';
}

function textsIn(reply: unknown): string[] {
  if (typeof reply === 'string') return [reply];
  if (typeof reply !== 'object' || reply === null) return [];
  return Object.entries(reply).flatMap(([name, inner]) => (/^code$|id$/.test(name) ? [] : textsIn(inner)));
}
