/** Signs the installation in to the gateway, keeps the token fresh, and runs gateway calls with it. */
import { openSecret, sealSecret } from '../base/secrets.ts';
import { setProviderKey } from '../db/providers.ts';
import { nowUnixSeconds } from '../db/time.ts';
import { getEmbeddingConfig, saveEmbeddingConfig } from '../endpoints/embeddingSettings.ts';
import { log } from '../shared/log.ts';
import {
  type BuiltinAccount,
  createBuiltinAccount,
  hasBuiltinAccount,
  loadBuiltinState,
  updateBuiltinAccount,
} from './account.ts';
import { signLoginMessage } from './accountKey.ts';
import { getAiServiceMode } from './aiServiceMode.ts';
import { BuiltinApiError } from './BuiltinApiError.ts';
import { type BuiltinClient, createBuiltinClient } from './gatewayClient.ts';
import { findBuiltinProviderRow } from './providerRow.ts';
import { builtinServiceUrl, isBuiltinApiBase } from './serviceAddress.ts';

const TOKEN_RENEW_MARGIN_S = 3600;
const RELOGIN_MIN_DELAY_MS = 60_000;
/** A computer that sleeps stops its timers, and one above 24 days fires at once: so the clock is looked at in between. */
const MAX_TIMER_MS = 600_000;

export const builtinNotReadyMessage = '内置AI服务还没连上，正在自动重试；也可以退出重开 Quorvantile。';

let reloginTimer: NodeJS.Timeout | undefined;

/** Creates the account when there is none yet. */
export async function ensureBuiltinLogin(): Promise<BuiltinAccount> {
  const account = hasBuiltinAccount() ? loadBuiltinState() : createBuiltinAccount();
  return isTokenFresh(account) ? account : loginBuiltin(account);
}

/** The gateway has refused the present token. */
export async function forceBuiltinRelogin(): Promise<BuiltinAccount> {
  if (hasBuiltinAccount()) updateBuiltinAccount({ token: '', token_expires_at: null });
  return ensureBuiltinLogin();
}

/** No token is worth anything without a gateway. */
export function isTokenFresh({ token, token_expires_at }: BuiltinAccount): boolean {
  if (builtinServiceUrl() === '' || token === '' || token_expires_at === null) return false;
  return token_expires_at * 1000 - Date.now() > TOKEN_RENEW_MARGIN_S * 1000;
}

async function loginBuiltin({ address, private_key }: BuiltinAccount): Promise<BuiltinAccount> {
  const client = createBuiltinClient();
  const { challenge, message } = await client.requestChallenge(address);
  const signature = signLoginMessage(openSecret(private_key), message);
  const { token, expires_in, credits, is_new } = await client.login({ address, challenge, signature });
  const account = updateBuiltinAccount({
    token: sealSecret(token),
    token_expires_at: nowUnixSeconds() + expires_in,
  });
  log.info(`[BuiltinAI] 已登录内置AI服务，账户现有 ${credits} Credits${is_new ? '（首次开通）' : ''}`);
  applyBuiltinToken(account);
  scheduleBuiltinRelogin();
  return account;
}

/** Chats and embeddings send the token as their key, so both get the new one. */
function applyBuiltinToken({ token }: BuiltinAccount): void {
  const provider = findBuiltinProviderRow();
  // Its address can have been changed by hand, and then it gets the token together with the service's own.
  if (getAiServiceMode() === 'builtin' && provider && isBuiltinApiBase(provider.base_url)) {
    setProviderKey(provider.id, token);
  }
  const embedding = getEmbeddingConfig();
  if (embedding && isBuiltinApiBase(embedding.baseUrl)) {
    saveEmbeddingConfig({ ...embedding, apiKey: openSecret(token) });
  }
}

/** Renews the token before it expires. */
export function scheduleBuiltinRelogin(): void {
  const { token, token_expires_at } = loadBuiltinState();
  if (token === '' || token_expires_at === null) return;
  const renewAt = (token_expires_at - TOKEN_RENEW_MARGIN_S) * 1000;
  armReloginTimer(Math.max(RELOGIN_MIN_DELAY_MS, renewAt - Date.now()));
}

function armReloginTimer(delay: number): void {
  clearTimeout(reloginTimer);
  reloginTimer = setTimeout(renewLogin, Math.min(delay, MAX_TIMER_MS)).unref();
}

async function renewLogin(): Promise<void> {
  try {
    await ensureBuiltinLogin();
    // The timer may have fired early, with the token still fresh.
    scheduleBuiltinRelogin();
  } catch (error) {
    log.warn('[BuiltinAI] 到期前自动登录没成，稍后再试:', error);
    armReloginTimer(RELOGIN_MIN_DELAY_MS);
  }
}

/** Runs a call signed in. When the gateway doesn't know the token any more, it is run once again with a new one. */
export async function withBuiltinClient<T>(call: (client: BuiltinClient) => Promise<T>): Promise<T> {
  const account = await ensureBuiltinLogin();
  try {
    return await call(clientOf(account));
  } catch (error) {
    if (!(error instanceof BuiltinApiError && error.needsLogin)) throw error;
    log.warn('[BuiltinAI] 网关不认这段登录状态，重新登录一次');
    return call(clientOf(await forceBuiltinRelogin()));
  }
}

export function clientOf(account: BuiltinAccount): BuiltinClient {
  return createBuiltinClient({ token: openSecret(account.token) });
}

/** The plain token for speech; `force` asks for a new one. */
export async function builtinTokenForTts(force: boolean): Promise<string> {
  const account = await (force ? forceBuiltinRelogin() : ensureBuiltinLogin());
  const token = openSecret(account.token);
  if (token === '') throw new Error(builtinNotReadyMessage);
  return token;
}

/** A new plain token after the embeddings were refused one; null when they are not on the service. */
export async function refreshEmbeddingTokenForBuiltin(): Promise<string | null> {
  if (!isEmbeddingOnBuiltin()) return null;
  return openSecret((await forceBuiltinRelogin()).token) || null;
}

export function isEmbeddingOnBuiltin(): boolean {
  return isBuiltinApiBase(getEmbeddingConfig()?.baseUrl ?? '');
}
