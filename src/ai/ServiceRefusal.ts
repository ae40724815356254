/** A model service that refuses to answer: what it says, and what the user is told. */
import { mapBuiltinError } from '../builtin/BuiltinApiError.ts';
import { builtinApiBase } from '../builtin/serviceAddress.ts';
import { shorten } from '../shared/cutText.ts';
import { isRecord } from '../shared/looseValues.ts';

export class ServiceRefusal extends Error {
  readonly status: number;
  /** All that it says, codes and ids left out. */
  readonly texts: string;

  constructor(url: string, status: number, reply: unknown) {
    const ownStatus = status < 300 ? innerStatus(reply) : status;
    super(explain(url, ownStatus, reply));
    this.status = ownStatus;
    this.texts = textsIn(reply).join('\n');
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
  return `${advise(url, status, words)}（${quoted}）`;
}

const NO_MONEY = /balance|credit|quota|arrear|overdue|余额|欠费/i;
const TOO_LONG = /context|too long|max_seq_len|max length/i;

function advise(url: string, status: number, words: string): string {
  if (status === 402 || NO_MONEY.test(words)) return '账户的余额或额度用完了，请充值，或过一会儿再试';
  if (status === 401) return 'API Key 不对或已经失效，请在设置中重新填写';
  if (status === 403) return '这个 API Key 用不了这个模型，请检查账户的权限，或换一个模型';
  if (status === 404) return `${url} 上没有这个服务或模型，请检查 Base URL（多数以 /v1 结尾）和模型 ID`;
  if (status === 429) return '模型服务忙不过来，或这个账户请求得太快，请过一会儿再试';
  if (TOO_LONG.test(words)) return '这次的内容超过了模型一次能读的长度，请换一个能读更长内容的模型';
  if (status === 200 || status >= 500) return '模型服务出了问题，请稍后再试';
  return '模型服务没有接受请求，请检查 API Key、模型 ID 和服务地址';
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
