const MESSAGES: Record<string, string> = {
  invalid_token: '内置AI服务的登录状态过期了，这一页会自己重新登录，不用你操作。',
  insufficient_credits: 'Credits 用完了，买个套餐就能继续用。',
  user_blocked: '这个账户已被停用，请联系客服。',
  credits_capped: '这一时段的 Credits 已用完，到点自动恢复。',
  upstream_error: '官方服务暂时不可用，本次不扣费，可原地重试。',
};

const CODE_BY_STATUS: Record<number, string> = {
  401: 'invalid_token',
  402: 'insufficient_credits',
  429: 'credits_capped',
};

/** A refusal of the gateway, or, with status 0, no answer at all. */
export class BuiltinApiError extends Error {
  static readonly NETWORK_CODE = 'network_error';
  override readonly name = 'BuiltinApiError';
  readonly status: number;
  readonly code: string;

  constructor(status: number, code: string, message: string, options?: ErrorOptions) {
    super(message, options);
    this.status = status;
    this.code = code;
  }

  get isNetwork(): boolean {
    return this.code === BuiltinApiError.NETWORK_CODE;
  }

  get needsPlan(): boolean {
    return this.status === 402 || this.code === 'insufficient_credits';
  }

  get needsLogin(): boolean {
    return this.status === 401;
  }

  get isCapped(): boolean {
    return this.code === 'credits_capped';
  }

  get userMessage(): string {
    return this.message || MESSAGES[this.code] || '内置AI服务请求失败，请稍后重试。';
  }

  /** For a refused chat, which is told far from the account's own page: the gateway's words may say less than its code. */
  get plainMessage(): string {
    return MESSAGES[this.code] ?? this.userMessage;
  }
}

interface RefusalBody {
  code?: string | number;
  message?: string;
  error?: { code?: string; message?: string };
}

/** The gateway's own words come first; without any, the status has to do. */
export function mapBuiltinError(status: number, body: unknown): BuiltinApiError {
  const refusal = (body ?? {}) as RefusalBody;
  const code = String(refusal.error?.code ?? refusal.code ?? '');
  const message = refusal.error?.message ?? refusal.message ?? '';
  if (message !== '') return new BuiltinApiError(status, code, message);
  const known = CODE_BY_STATUS[status];
  if (known) return new BuiltinApiError(status, known, MESSAGES[known]!);
  return new BuiltinApiError(status, code, `内置AI服务请求失败（${status}），请稍后重试。`);
}
