/** Asks the gateway for the newest version of the program; only macOS and Windows have packages to offer. */
import { log } from '../shared/log.ts';
import type { UpdateStatus } from '../shared/records/builtin.ts';
import { BuiltinApiError } from './BuiltinApiError.ts';
import { builtinClientInfo, createBuiltinClient } from './gatewayClient.ts';

const UPDATE_CHECK_TTL_MS = 600_000;

type CheckResult = Pick<UpdateStatus, 'latest' | 'has_update' | 'below_minimum'> & { at: number };

let lastUpdateCheck: CheckResult | null = null;
let updateCheckError: string | null = null;
let updateCheckPromise: Promise<UpdateStatus> | null = null;

export function updateStatus(): UpdateStatus {
  return {
    current_version: builtinClientInfo.version,
    supported: updatePlatformName() !== null,
    checking: updateCheckPromise !== null,
    checked_at: lastUpdateCheck && new Date(lastUpdateCheck.at).toISOString(),
    latest: lastUpdateCheck?.latest ?? null,
    has_update: lastUpdateCheck?.has_update ?? false,
    below_minimum: lastUpdateCheck?.below_minimum ?? false,
    error: updateCheckError,
  };
}

/** Never fails: the status says what went wrong. All who ask during a check share it. */
export async function checkForUpdate(force = false): Promise<UpdateStatus> {
  const platform = updatePlatformName();
  if (platform === null) return updateStatus();
  if (updateCheckPromise) return updateCheckPromise;
  if (!force && lastUpdateCheck && Date.now() - lastUpdateCheck.at < UPDATE_CHECK_TTL_MS)
    return updateStatus();
  updateCheckPromise = askGateway(platform).then(() => {
    updateCheckPromise = null;
    return updateStatus();
  });
  return updateCheckPromise;
}

/** The web address of the newest package, or null. */
export function updateDownloadUrl(): string | null {
  const url = lastUpdateCheck?.latest?.url ?? '';
  return /^https?:\/\//i.test(url) ? url : null;
}

async function askGateway(platform: string): Promise<void> {
  const { version } = builtinClientInfo;
  const arch = process.arch === 'arm64' ? 'arm64' : 'x64';
  try {
    const answer = await createBuiltinClient().appVersion({ platform, arch, version });
    const { latest, has_update, below_minimum } = answer;
    lastUpdateCheck = { at: Date.now(), latest, has_update, below_minimum };
    updateCheckError = null;
    log.info(
      `[Update] 网关上 ${platform} ${arch} 是 ${latest?.version ?? '没有登记安装包'}，本机 ${version}`,
    );
  } catch (error) {
    lastUpdateCheck = null;
    updateCheckError =
      error instanceof BuiltinApiError ? error.userMessage : '暂时问不到新版本，稍后再点一次「检查更新」。';
    log.warn('[Update] 检查更新失败:', error);
  }
}

function updatePlatformName(): 'macos' | 'windows' | null {
  if (process.platform === 'darwin') return 'macos';
  return process.platform === 'win32' ? 'windows' : null;
}
