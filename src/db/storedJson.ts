/** Reads what a column holds as JSON. What is damaged counts as empty: one row must not hide all others. */
import { isRecord } from '../shared/looseValues.ts';

export function parseList(json: string | null): unknown[] {
  const value = parse(json);
  return Array.isArray(value) ? value : [];
}

export function parseTextList(json: string): string[] {
  return parseList(json).filter((item) => typeof item === 'string');
}

export function parseRecord(json: string): Record<string, unknown> {
  return parseOptional(json) ?? {};
}

/** Of a column that may hold no record. */
export function parseOptional<Value extends object>(json: string | null): Value | null {
  const value = parse(json);
  return isRecord(value) ? (value as Value) : null;
}

function parse(json: string | null): unknown {
  try {
    return JSON.parse(json ?? '');
  } catch {
    return null;
  }
}
