/** The built-in AI service: what the settings screens show of it. Most records come from its gateway as they are. */

/** Whether the built-in service does all AI work, or the user's own providers. */
export type AiServiceMode = 'builtin' | 'custom';

/** How much of the credits of one stretch of time is used up. */
export interface CreditWindow {
  used: number;
  cap: number;
  reset_at: string;
}

export type CreditWindows = Record<'hour' | '4h' | 'day', CreditWindow>;

export interface ActivePlan {
  name: string;
  /** Null for a plan without end. */
  expires_at: string | null;
}

export interface BuiltinBalance {
  credits: number;
  windows: CreditWindows;
  plans: ActivePlan[];
}

export interface BuiltinStatus {
  mode: AiServiceMode;
  signed_in: boolean;
  provider_installed: boolean;
  is_default: boolean;
  tts_enabled: boolean;
  embedding_enabled: boolean;
  credits: number | null;
  windows: CreditWindows | null;
  plans: ActivePlan[];
  /** Why the balance is missing, in words for the user. */
  balance_error: string | null;
  /** Why the service is not connected, in words for the user. */
  identity_note: string | null;
  /** The gateway has answered, be it with a refusal. */
  reachable: boolean;
}

export interface BuiltinPlan {
  id: number;
  name: string;
  price_yuan: number;
  credits: number;
  cap_hour: number;
  cap_4h: number;
  cap_day: number;
  /** Null for a plan without end. */
  valid_days: number | null;
}

export type BuiltinCapability = 'llm' | 'embedding' | 'tts';

export interface BuiltinModel {
  /** The name to send. */
  alias: string;
}

export interface BuiltinVoice {
  voice: string;
  display_name: string;
  language: string;
}

export type PaymentChannel = 'wechat_native' | 'alipay_precreate';

export interface BuiltinOrderRequest {
  channel?: PaymentChannel;
  plan_id: number;
}

export interface BuiltinOrder {
  out_trade_no: string;
  /** "created" waits for the payment. */
  status: 'created' | 'paid' | 'closed' | 'failed';
  channel: PaymentChannel;
  price_yuan: number;
  credits: number;
  /** The text to show as a QR code. */
  qr_content: string;
}

export interface UsageRecordQuery {
  capability?: BuiltinCapability;
  status?: string;
  before_id?: number | null;
  since?: string;
  until?: string;
  limit?: number;
}

export interface UsageRecord {
  created_at: string;
  capability: BuiltinCapability;
  /** "ok" for a call that was charged. */
  status: string;
  credits: number;
}

export interface UsageRecordPage {
  items: UsageRecord[];
  /** The cursor of the next older page; null at the end. */
  next_before_id: number | null;
}

export interface UsageSummaryQuery {
  group_by?: 'day' | 'capability';
  capability?: BuiltinCapability;
  since?: string;
  until?: string;
  limit?: number;
}

export interface UsageSummary {
  overall: {
    credits: number;
    spent_today_credits: number;
    spent_credits: number;
    purchased_credits: number;
  };
  buckets: { key: string; calls: number; credits: number }[];
}

export interface AppVersion {
  version: string;
  /** Where the package can be downloaded. */
  url: string;
  notes: string;
}

export interface UpdateStatus {
  current_version: string;
  /** Updates are offered for macOS and Windows only. */
  supported: boolean;
  checking: boolean;
  checked_at: string | null;
  /** Null when no check has succeeded or no package is registered for this computer. */
  latest: AppVersion | null;
  has_update: boolean;
  /** The running version is no longer supported. */
  below_minimum: boolean;
  error: string | null;
}
