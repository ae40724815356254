/** The words that the panels of the built-in service share. */
import type {
  ActivePlan,
  BuiltinCapability,
  BuiltinPlan,
  CreditWindows,
  PaymentChannel,
} from '../../../shared/records/builtin.ts';

/**
 * The order here is the order of the buttons, and paymentChannelLabel looks up its words in the
 * same pairs.
 */
export const PAYMENT_CHANNEL_LABELS: [PaymentChannel, string][] = [
  ['wechat_native', '微信'],
  ['alipay_precreate', '支付宝'],
];
export const RATE_WINDOWS: [keyof CreditWindows, string][] = [
  ['hour', '本小时'],
  ['4h', '本 4 小时'],
  ['day', '今天'],
];
const USAGE_CAPABILITY_LABELS: Record<BuiltinCapability, string> = {
  llm: 'AI 生成',
  embedding: '知识库建库',
  tts: '上课朗读',
};

export function paymentChannelLabel(channel: string): string {
  // A channel without an entry is shown under its raw name, so the text never has a hole.
  return PAYMENT_CHANNEL_LABELS.find(([value]) => value === channel)?.[1] ?? channel;
}

export function usageCapabilityLabel(capability: string): string {
  // The cast only satisfies the compiler; a capability that is not in the table comes back
  // unchanged.
  return USAGE_CAPABILITY_LABELS[capability as BuiltinCapability] ?? capability;
}

/**
 * Hours and minutes are in local time: a reset at 9:05 gives '09:05 刷新'. Exactly midnight is
 * worded as tomorrow, because '00:00' could be taken for the midnight that has passed.
 */
export function windowResetLabel(resetAt: string): string {
  const time = new Date(resetAt);
  if (!isValid(time)) return '到点刷新';
  const clock = `${twoDigits(time.getHours())}:${twoDigits(time.getMinutes())}`;
  return clock === '00:00' ? '明天 0 点刷新' : `${clock} 刷新`;
}

export function planExpiryLabel({ expires_at }: ActivePlan): string {
  // A missing date becomes an empty string, which parses to an invalid Date, so no expiry and an
  // unreadable one both read as unlimited.
  const date = new Date(expires_at ?? '');
  if (!isValid(date)) return '长期有效';
  // getMonth counts from 0, so March gives 2 and needs the 1 added before padding to '03'.
  return `${date.getFullYear()}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())} 到期`;
}

export function planValidityLabel({ valid_days }: BuiltinPlan): string {
  return valid_days === null ? '长期有效' : `${valid_days} 天有效`;
}

function isValid(time: Date): boolean {
  return !Number.isNaN(time.getTime());
}

function twoDigits(value: number): string {
  return String(value).padStart(2, '0');
}
