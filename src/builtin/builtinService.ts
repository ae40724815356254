/** Prepares the built-in AI service at start-up, switches it on and off, and reports how it stands. */

import { findDefaultProvider, setDefaultProvider } from '../db/providers.ts';
import { storeTogether } from '../db/storeTogether.ts';
import { log } from '../shared/log.ts';
import type { AiServiceMode, BuiltinBalance, BuiltinStatus } from '../shared/records/builtin.ts';
import { loadBuiltinState } from './account.ts';
import { getAiServiceMode, storeAiServiceMode } from './aiServiceMode.ts';
import { BuiltinApiError } from './BuiltinApiError.ts';
import { latestOtherProviderId, restoreCustomSnapshot, saveCustomSnapshot } from './customSetup.ts';
import { builtinNeedsSetup, installBuiltinService, isTtsOnBuiltin } from './installation.ts';
import {
  builtinNotReadyMessage,
  ensureBuiltinLogin,
  isEmbeddingOnBuiltin,
  isTokenFresh,
  scheduleBuiltinRelogin,
  withBuiltinClient,
} from './login.ts';
import { builtinProviderId, findBuiltinProviderRow } from './providerRow.ts';
import { builtinServiceUrl } from './serviceAddress.ts';

const RETRY_CONNECT_INTERVAL_MS = 15_000;

let lastRetryAt = 0;

/** Never fails: what is missing is tried again when a page asks for the status. */
export async function startBuiltinService(): Promise<void> {
  try {
    if (getAiServiceMode() === 'custom') restoreCustomDefault();
    // Nothing has failed where there is no such service.
    if (builtinServiceUrl() === '') return;
    await ensureBuiltinLogin();
    if (getAiServiceMode() === 'builtin') await installBuiltinService();
    scheduleBuiltinRelogin();
  } catch (error) {
    log.warn('[BuiltinAI] 启动时的准备没走完，稍后会自动重试:', error);
  }
}

function restoreCustomDefault(): void {
  const other = latestOtherProviderId();
  const current = findDefaultProvider();
  if (other === null || !current || current.id !== builtinProviderId()) return;
  setDefaultProvider(other);
  log.info(`[BuiltinAI] 自定义档的默认已从内置那一行挪回提供商 ${other}`);
}

export async function setAiServiceMode(mode: AiServiceMode): Promise<BuiltinStatus> {
  const isChange = mode !== getAiServiceMode();
  if (mode === 'custom') {
    // Only on the way out of the built-in mode: else it would undo what the user has entered since.
    if (isChange) inOneGo(() => storeAiServiceMode(mode), restoreCustomSnapshot);
    return builtinStatus();
  }
  if (isChange) inOneGo(saveCustomSnapshot, () => storeAiServiceMode(mode));
  lastRetryAt = 0;
  try {
    await installBuiltinService();
  } catch (error) {
    log.warn('[BuiltinAI] 切到内置没接齐，稍后自动重试:', error);
  }
  return builtinStatus();
}

function inOneGo(...steps: (() => void)[]): void {
  storeTogether(() => {
    for (const step of steps) step();
  });
}

/** In the built-in mode it first connects what is missing. */
export async function builtinStatus(): Promise<BuiltinStatus> {
  const isConnected = isTokenFresh(loadBuiltinState()) && !builtinNeedsSetup();
  const identity_note = getAiServiceMode() === 'builtin' && !isConnected ? await retryBuiltinConnect() : null;
  const signed_in = isTokenFresh(loadBuiltinState());
  const { balance, error, reachable } = signed_in ? await probeBuiltinBalance() : NO_BALANCE;
  const row = findBuiltinProviderRow();
  return {
    // As it is now: the user may have changed it during the waits.
    mode: getAiServiceMode(),
    signed_in,
    provider_installed: row !== null,
    is_default: row?.is_default === 1,
    tts_enabled: isTtsOnBuiltin(),
    embedding_enabled: isEmbeddingOnBuiltin(),
    credits: balance?.credits ?? null,
    windows: balance?.windows ?? null,
    plans: balance?.plans ?? [],
    balance_error: error,
    identity_note,
    reachable,
  };
}

/** Null when it worked, else what to tell the user. Pages ask for the status often, the gateway is tried less often. */
async function retryBuiltinConnect(): Promise<string | null> {
  const now = Date.now();
  if (builtinServiceUrl() !== '' && now - lastRetryAt < RETRY_CONNECT_INTERVAL_MS)
    return builtinNotReadyMessage;
  lastRetryAt = now;
  try {
    await installBuiltinService();
    return null;
  } catch (error) {
    log.warn('[BuiltinAI] 重试还没成:', error);
    return error instanceof BuiltinApiError ? error.userMessage : builtinNotReadyMessage;
  }
}

interface BalanceProbe {
  balance: BuiltinBalance | null;
  error: string | null;
  reachable: boolean;
}

const NO_BALANCE: BalanceProbe = { balance: null, error: null, reachable: false };

async function probeBuiltinBalance(): Promise<BalanceProbe> {
  try {
    return { balance: await withBuiltinClient((client) => client.balance()), error: null, reachable: true };
  } catch (error) {
    const isAnswer = error instanceof BuiltinApiError;
    return {
      balance: null,
      error: isAnswer ? error.userMessage : '内置AI服务状态读取失败，请稍后重试。',
      reachable: isAnswer && !error.isNetwork,
    };
  }
}
