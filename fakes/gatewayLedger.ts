/** What an account of the fake gateway has and has used. */
import type { ActivePlan, BuiltinCapability, UsageRecord } from '../src/shared/records/builtin.ts';

export interface Account {
  credits: number;
  purchased: number;
  plans: ActivePlan[];
  /** Newest first. */
  records: (UsageRecord & { id: number })[];
}

export function charge(account: Account, capability: BuiltinCapability, credits: number): void {
  account.credits -= credits;
  const id = account.records.length + 1;
  account.records.unshift({ id, created_at: new Date().toISOString(), capability, status: 'ok', credits });
}

export function creditWindows({ records }: Account) {
  const midnight = new Date().setHours(24, 0, 0, 0);
  const window = (start: number, cap: number, end: number) => ({
    used: sum(records.filter(({ created_at }) => Date.parse(created_at) >= start)),
    cap,
    reset_at: new Date(end).toISOString(),
  });
  const hour = 3_600_000;
  const now = Date.now();
  const thisHour = now - (now % hour);
  return {
    hour: window(thisHour, 200, thisHour + hour),
    '4h': window(thisHour, 500, thisHour + 4 * hour),
    day: window(midnight - 24 * hour, 800, midnight),
  };
}

export function recordPage({ records }: Account, query: URLSearchParams) {
  const before = Number(query.get('before_id') ?? Number.POSITIVE_INFINITY);
  const limit = Number(query.get('limit') ?? 30);
  const older = records.filter(({ id }) => id < before);
  const items = older.slice(0, limit);
  return { items, next_before_id: older.length > limit ? items.at(-1)!.id : null };
}

export function usageSummary({ credits, purchased, records }: Account, groupBy: string | null) {
  const today = new Date().toISOString().slice(0, 10);
  const keyOf = (record: UsageRecord) =>
    groupBy === 'capability' ? record.capability : record.created_at.slice(0, 10);
  const buckets = [...new Set(records.map(keyOf))].map((key) => {
    const calls = records.filter((record) => keyOf(record) === key);
    return { key, calls: calls.length, credits: sum(calls) };
  });
  return {
    overall: {
      credits,
      spent_today_credits: sum(records.filter(({ created_at }) => created_at.startsWith(today))),
      spent_credits: sum(records),
      purchased_credits: purchased,
    },
    buckets,
  };
}

function sum(records: UsageRecord[]): number {
  return records.reduce((total, { credits }) => total + credits, 0);
}
