/** Every call to the gateway except chats, embeddings and speech, which go where any other service's would. */
import { version } from '../../package.json';
import { parseWithoutSecret } from '../base/withoutSecret.ts';
import type {
  AppVersion,
  BuiltinBalance,
  BuiltinCapability,
  BuiltinModel,
  BuiltinOrder,
  BuiltinPlan,
  BuiltinVoice,
  PaymentChannel,
  UsageRecordPage,
  UsageRecordQuery,
  UsageSummary,
  UsageSummaryQuery,
} from '../shared/records/builtin.ts';
import { BuiltinApiError, mapBuiltinError } from './BuiltinApiError.ts';
import { builtinServiceUrl } from './serviceAddress.ts';

const BUILTIN_REQUEST_TIMEOUT_MS = 20_000;

/** Told to the gateway with every request. */
export const builtinClientInfo = { version, platform: process.platform };

interface ClientOptions {
  /** In the clear; without one only the calls that need no login work. */
  token?: string;
  timeoutMs?: number;
}

interface RequestOptions {
  method?: 'GET' | 'POST';
  body?: object;
  auth?: boolean;
}

interface LoginAnswer {
  token: string;
  /** Seconds. */
  expires_in: number;
  credits: number;
  is_new: boolean;
}

interface VersionAnswer {
  latest: AppVersion | null;
  has_update: boolean;
  below_minimum: boolean;
}

export type BuiltinClient = ReturnType<typeof createBuiltinClient>;

export function createBuiltinClient({
  token = '',
  timeoutMs = BUILTIN_REQUEST_TIMEOUT_MS,
}: ClientOptions = {}) {
  async function request<T>(path: string, { method = 'GET', body, auth = true }: RequestOptions = {}) {
    const baseUrl = builtinServiceUrl();
    if (baseUrl === '') throw networkError('还没有内置AI服务地址。');
    const headers: Record<string, string> = {
      'Content-Type': 'application/json',
      'x-client-version': builtinClientInfo.version,
      'x-client-platform': builtinClientInfo.platform,
    };
    const sentToken = auth ? token : '';
    if (sentToken !== '') headers.authorization = `Bearer ${sentToken}`;

    const abort = new AbortController();
    const timer = setTimeout(() => abort.abort(), timeoutMs);
    try {
      const response = await fetch(baseUrl + path, {
        method,
        headers,
        body: body && JSON.stringify(body),
        signal: abort.signal,
      });
      const text = await response.text();
      if (!response.ok) throw mapBuiltinError(response.status, refusalBody(text, sentToken));
      return parseWithoutSecret(text, sentToken) as T;
    } catch (error) {
      if (error instanceof BuiltinApiError) throw error;
      if (abort.signal.aborted) throw networkError('内置AI服务没有响应，请稍后重试。', error);
      throw networkError('连不上内置AI服务，请检查网络；这一页会自己再试。', error);
    } finally {
      clearTimeout(timer);
    }
  }

  const orderPath = (id: string) => `/v1/recharge/orders/${encodeURIComponent(id)}`;

  return {
    requestChallenge: (address: string) =>
      request<{ challenge: string; message: string }>('/v1/auth/challenge', {
        method: 'POST',
        body: { address },
        auth: false,
      }),
    login: (body: { address: string; challenge: string; signature: string }) =>
      request<LoginAnswer>('/v1/auth/token', { method: 'POST', body, auth: false }),
    balance: () => request<BuiltinBalance>('/v1/balance'),
    plans: () => request<{ items: BuiltinPlan[] }>('/v1/plans'),
    models: (capability?: BuiltinCapability | null) =>
      request<{ items: BuiltinModel[] }>(`/v1/models${buildQueryString({ capability })}`),
    voices: async () => (await request<{ items?: BuiltinVoice[] }>('/v1/tts/voices')).items ?? [],
    records: ({ capability, status, before_id, since, until, limit }: UsageRecordQuery) =>
      request<UsageRecordPage>(
        `/v1/usage/records${buildQueryString({ capability, status, before_id, since, until, limit })}`,
      ),
    summary: ({ group_by, capability, since, until, limit }: UsageSummaryQuery) =>
      request<UsageSummary>(
        `/v1/usage/summary${buildQueryString({ group_by, capability, since, until, limit })}`,
      ),
    createOrder: (channel: PaymentChannel, planId: number) =>
      request<BuiltinOrder>('/v1/recharge/orders', { method: 'POST', body: { channel, plan_id: planId } }),
    order: (id: string) => request<BuiltinOrder>(orderPath(id)),
    /** Has the gateway ask the payment service how the order stands. */
    syncOrder: (id: string) => request<BuiltinOrder>(`${orderPath(id)}/sync`, { method: 'POST' }),
    appVersion: ({ platform, arch, version }: { platform: string; arch: string; version: string }) =>
      request<VersionAnswer>(`/v1/app/version${buildQueryString({ platform, arch, version })}`, {
        auth: false,
      }),
  };
}

/** Null when the refusal says nothing that can be read. */
function refusalBody(text: string, token: string): unknown {
  try {
    return parseWithoutSecret(text, token);
  } catch {
    return null;
  }
}

function networkError(message: string, cause?: unknown): BuiltinApiError {
  return new BuiltinApiError(0, BuiltinApiError.NETWORK_CODE, message, { cause });
}

function buildQueryString(fields: Record<string, string | number | null | undefined>): string {
  const parts = Object.entries(fields)
    .filter(([, value]) => value !== undefined && value !== null && value !== '')
    .map(([key, value]) => `${encodeURIComponent(key)}=${encodeURIComponent(value!)}`);
  return parts.length > 0 ? `?${parts.join('&')}` : '';
}
