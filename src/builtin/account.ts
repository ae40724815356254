/** The account record. Whoever changes it patches what is stored now: a copy kept over a wait may be old. */
import { sealPlainSecret, sealSecret } from '../base/secrets.ts';
import { readSettingText, writeSetting, writeSettingText } from '../db/settings.ts';
import { log } from '../shared/log.ts';
import { trimmedText } from '../shared/looseValues.ts';
import { generateBuiltinAccount } from './accountKey.ts';

export interface BuiltinAccount {
  /** Sealed. */
  private_key: string;
  address: string;
  /** Sealed; empty when there is none. */
  token: string;
  /** Unix seconds. */
  token_expires_at: number | null;
  /** The row among the model providers that stands for the service. */
  provider_id: number | null;
}

const ACCOUNT = 'builtin_ai_service';
/** The private key is the only way to what an account has bought, so a replaced record is kept here. */
const REPLACED_ACCOUNT = 'builtin_ai_service_old';

const NO_ACCOUNT: BuiltinAccount = {
  private_key: '',
  address: '',
  token: '',
  token_expires_at: null,
  provider_id: null,
};

export function loadBuiltinState(): BuiltinAccount {
  const text = readSettingText(ACCOUNT);
  if (text === null) return NO_ACCOUNT;
  let stored: Partial<Record<keyof BuiltinAccount, unknown>> | null;
  try {
    stored = JSON.parse(text);
  } catch (error) {
    log.warn('[BuiltinAI] 读取配置失败，使用默认值:', error);
    return NO_ACCOUNT;
  }
  const private_key = trimmedText(stored?.private_key);
  const address = trimmedText(stored?.address);
  if (private_key === '' || !/^0x[0-9a-f]{40}$/i.test(address)) return NO_ACCOUNT;
  const token = trimmedText(stored!.token);
  const provider_id = Number(stored!.provider_id);
  const account: BuiltinAccount = {
    private_key: sealPlainSecret(private_key),
    address,
    token: sealPlainSecret(token),
    token_expires_at: typeof stored!.token_expires_at === 'number' ? stored!.token_expires_at : null,
    provider_id: Number.isSafeInteger(provider_id) && provider_id > 0 ? provider_id : null,
  };
  // An earlier version may have left them in the clear.
  if (account.private_key !== private_key || account.token !== token) writeSetting(ACCOUNT, account);
  return account;
}

export function hasBuiltinAccount(): boolean {
  return loadBuiltinState().private_key !== '';
}

export function createBuiltinAccount(): BuiltinAccount {
  const replaced = readSettingText(ACCOUNT);
  if (replaced) writeSettingText(REPLACED_ACCOUNT, replaced);
  const { privateKey, address } = generateBuiltinAccount();
  const account = { ...NO_ACCOUNT, private_key: sealSecret(privateKey), address };
  writeSetting(ACCOUNT, account);
  log.info('[BuiltinAI] 已生成本机私钥与账户地址');
  return account;
}

/** Needs an account: a record that can't be read must not be written over. */
export function updateBuiltinAccount(patch: Partial<BuiltinAccount>): BuiltinAccount {
  const account = { ...loadBuiltinState(), ...patch };
  writeSetting(ACCOUNT, account);
  return account;
}
