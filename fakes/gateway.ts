/**
 * A stand-in for the gateway of the built-in AI service on the loopback address. Every account that signs in gets some
 * credits; an order is paid when it is synchronised for the second time. Chats are answered as by the fake model service.
 */
import { randomUUID } from 'node:crypto';
import { secp256k1 } from '@noble/curves/secp256k1.js';
import { keccak_256 } from '@noble/hashes/sha3.js';
import { bytesToHex, concatBytes, hexToBytes, utf8ToBytes } from '@noble/hashes/utils.js';
import { LOGIN_MESSAGE_PREFIX } from '../src/builtin/accountKey.ts';
import type { BuiltinOrder, BuiltinPlan, PaymentChannel } from '../src/shared/records/builtin.ts';
import { answerEmbeddingRequest } from './embeddings.ts';
import { type Account, charge, creditWindows, recordPage, usageSummary } from './gatewayLedger.ts';
import { type JsonRequest, type JsonServer, type Reply, startJsonServer } from './jsonServer.ts';
import { answerModelRequest, type ModelRequest } from './modelProvider.ts';
import { type SpeechRequest, speechAnswer } from './speech.ts';

export type FakeGateway = JsonServer;

interface LoginBody {
  address: string;
  challenge: string;
  signature: string;
}

interface OrderBody {
  channel: PaymentChannel;
  plan_id: number;
}

const TOKEN_LIFE_S = 7 * 86_400;
const FIRST_CREDITS = 500;

const PLANS: BuiltinPlan[] = [
  {
    id: 1,
    name: '体验包',
    price_yuan: 9.9,
    credits: 1000,
    cap_hour: 200,
    cap_4h: 500,
    cap_day: 800,
    valid_days: 30,
  },
  {
    id: 2,
    name: '学期包',
    price_yuan: 99,
    credits: 12_000,
    cap_hour: 800,
    cap_4h: 2000,
    cap_day: 4000,
    valid_days: 180,
  },
  {
    id: 3,
    name: '长期包',
    price_yuan: 299,
    credits: 40_000,
    cap_hour: 1500,
    cap_4h: 4000,
    cap_day: 8000,
    valid_days: null,
  },
];

const MODELS: Record<string, string[]> = { llm: ['ok', 'prose'], embedding: ['fake-embed'] };

const VOICES = [
  { voice: 'BV001_streaming', display_name: '通用女声', language: '中文' },
  { voice: 'BV002_streaming', display_name: '通用男声', language: '中文' },
  { voice: 'BV503_streaming', display_name: '活力女声', language: '英文' },
];

export function startGateway(port = 0): Promise<FakeGateway> {
  return startJsonServer(port, createAnswers());
}

export function refusal(status: number, code: string, message = ''): Reply {
  return { status, body: { error: { code, message } } };
}

/** What the gateway knows: its accounts and their orders. */
function createAnswers(): (request: JsonRequest) => Promise<Reply> {
  const accounts = new Map<string, Account>();
  const challenges = new Map<string, string>();
  const orders = new Map<string, BuiltinOrder & { plan: BuiltinPlan; syncs: number }>();

  return async (request) => {
    const { method, path, headers, body } = request;
    const { pathname, searchParams: query } = new URL(path, 'http://gateway');
    const route = `${method} ${pathname}`;
    if (route === 'POST /v1/auth/challenge') return { body: challenge(body as { address: string }) };
    if (route === 'POST /v1/auth/token') return login(body as LoginBody);
    if (route === 'GET /v1/app/version') return { body: newestVersion(query.get('version')!) };

    const address = tokenAddress(headers.authorization);
    if (!address) return refusal(401, 'invalid_token');
    const account = accountOf(address);
    switch (route) {
      case 'GET /v1/balance':
        return { body: { credits: account.credits, windows: creditWindows(account), plans: account.plans } };
      case 'GET /v1/plans':
        return { body: { items: PLANS } };
      case 'GET /v1/models': {
        const names = MODELS[query.get('capability') ?? ''] ?? Object.values(MODELS).flat();
        return { body: { items: names.map((alias) => ({ alias })) } };
      }
      case 'GET /v1/tts/voices':
        return { body: { items: VOICES } };
      case 'POST /v1/tts':
        charge(account, 'tts', 1);
        return { body: speechAnswer(body as SpeechRequest) };
      case 'GET /v1/usage/records':
        return { body: recordPage(account, query) };
      case 'GET /v1/usage/summary':
        return { body: usageSummary(account, query.get('group_by')) };
      case 'POST /v1/recharge/orders':
        return createOrder(body as OrderBody);
      case 'POST /v1/chat/completions':
        return chat(account, request as ModelRequest);
      case 'POST /v1/embeddings':
        charge(account, 'embedding', 1);
        return { body: answerEmbeddingRequest(body as { input: string[] }) };
    }
    return orderReply(account, method, pathname) ?? refusal(404, 'not_found', `没有这个地址：${route}`);
  };

  function accountOf(address: string): Account {
    const known = accounts.get(address);
    if (known) return known;
    const account: Account = { credits: FIRST_CREDITS, purchased: 0, plans: [], records: [] };
    accounts.set(address, account);
    return account;
  }

  function challenge({ address }: { address: string }) {
    const id = randomUUID();
    const message = `${LOGIN_MESSAGE_PREFIX}|${address}|${randomUUID()}`;
    challenges.set(id, message);
    return { challenge: id, message };
  }

  function login({ address, challenge: id, signature }: LoginBody): Reply {
    const message = challenges.get(id);
    challenges.delete(id);
    const isSigned =
      message?.includes(`|${address}|`) && signer(message, signature) === address.toLowerCase();
    if (!isSigned) return refusal(403, 'bad_signature', '签名对不上这个账户');
    const is_new = !accounts.has(address);
    const { credits } = accountOf(address);
    return { body: { token: newToken(address), expires_in: TOKEN_LIFE_S, credits, is_new } };
  }

  function createOrder({ channel, plan_id }: OrderBody): Reply {
    const plan = PLANS.find(({ id }) => id === plan_id);
    if (!plan) return refusal(400, 'unknown_plan', '这个套餐已经下架了');
    const out_trade_no = `fake/${randomUUID()}`;
    const { price_yuan, credits } = plan;
    const qr_content = `https://pay.invalid/${out_trade_no}`;
    const order: BuiltinOrder = { out_trade_no, status: 'created', channel, price_yuan, credits, qr_content };
    orders.set(out_trade_no, { ...order, plan, syncs: 0 });
    return { body: order };
  }

  function orderReply(account: Account, method: string, pathname: string): Reply | undefined {
    const [, id, sync] = /^\/v1\/recharge\/orders\/([^/]+)(\/sync)?$/.exec(pathname) ?? [];
    const order = orders.get(decodeURIComponent(id ?? ''));
    if (!order || (method === 'POST') !== Boolean(sync)) return undefined;
    if (sync) order.syncs++;
    if (order.syncs === 2 && order.status === 'created') {
      order.status = 'paid';
      account.credits += order.credits;
      account.purchased += order.credits;
      account.plans.push({ name: order.plan.name, expires_at: daysFromNow(order.plan.valid_days) });
    }
    const { plan, syncs, ...shown } = order;
    return { body: shown };
  }

  async function chat(account: Account, request: ModelRequest): Promise<Reply> {
    if (account.credits <= 0) return refusal(402, 'insufficient_credits');
    const reply = await answerModelRequest(request);
    if (!reply.status) charge(account, 'llm', 10);
    return reply;
  }
}

/** The account that signed the message, as 40 lower-case digits after "0x". */
function signer(message: string, signature: string): string {
  const bytes = utf8ToBytes(message);
  const hash = keccak_256(concatBytes(utf8ToBytes(`\x19Ethereum Signed Message:\n${bytes.length}`), bytes));
  const signed = hexToBytes(signature.slice(2));
  const recovered = Uint8Array.of(signed[64]! - 27, ...signed.subarray(0, 64));
  const point = secp256k1.Point.fromBytes(secp256k1.recoverPublicKey(recovered, hash, { prehash: false }));
  return `0x${bytesToHex(keccak_256(point.toBytes(false).subarray(1)).subarray(-20))}`;
}

/** A token names its account, so that it outlives a restart of the gateway. */
function newToken(address: string): string {
  return `${randomUUID()}.${address}`;
}

function tokenAddress(authorization = ''): string | undefined {
  return /^Bearer [0-9a-f-]{36}\.(0x[0-9a-fA-F]{40})$/.exec(authorization)?.[1];
}

function daysFromNow(days: number | null): string | null {
  return days === null ? null : new Date(Date.now() + days * 86_400_000).toISOString();
}

function newestVersion(running: string) {
  const version = '99.0.0';
  const latest = { version, url: 'https://downloads.invalid/quorvantile', notes: '这是假的更新说明。' };
  return { latest, has_update: running !== version, below_minimum: false };
}
