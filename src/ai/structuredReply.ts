/** Replies that should be one JSON object: how a message states their schema, and how their text is read. */
import { isRecord } from '../shared/looseValues.ts';
import { parseModelJson } from './modelJson.ts';

export type JsonSchema = Record<string, unknown>;

/** The schema as a message quotes it. */
export function schemaText(schema: JsonSchema): string {
  return JSON.stringify(schema, null, 2);
}

/** What a driver makes of a reply: no result part when it was empty, an error when it doesn't fit the schema. */
export interface ReadReply {
  result: { value: unknown }[];
  error?: { message: string; data: string };
}

const OPENING_FENCE = /^(`{3,})[^\n`]*\n/;
/** A reply that was cut off has lost its closing fence. */
const FENCE_OPENED = /^`{3,}[^\n`]*\n\s*(?=[{[])/;

export function readStructuredReply(reply: string, schema: JsonSchema): ReadReply {
  const trimmed = reply.trim();
  if (trimmed === '') return { result: [] };
  const text = withoutFence(trimmed);
  const start = text.indexOf('{');
  if (start === -1) return { result: [{ value: text }] };
  const inner = text.slice(start, text.lastIndexOf('}') + 1);
  const whole = parseObject(text);
  const found = whole ?? parseObject(inner);
  if (!found) return { result: [], error: { message: '回复不是完整的 JSON 对象', data: text } };
  const value = withoutQuotes(found, schema) as Record<string, unknown>;
  const problem = rootProblem(value, schema);
  if (problem) return { result: [], error: { message: problem, data: whole ? text : inner } };
  return { result: [{ value }] };
}

function withoutFence(text: string): string {
  const [opening = '', fence = ''] = OPENING_FENCE.exec(text) ?? [];
  const inner = text.slice(opening.length);
  return fence && inner.endsWith(fence)
    ? inner.slice(0, -fence.length).trim()
    : text.replace(FENCE_OPENED, '');
}

function parseObject(text: string): Record<string, unknown> | null {
  try {
    const value = parseModelJson(text);
    return isRecord(value) ? value : null;
  } catch {
    return null;
  }
}

/** Models put quotes around numbers and truth values, and before an id the # with which they have read it. */
export function withoutQuotes(value: unknown, schema: JsonSchema, parts = schema.$defs): unknown {
  const part = typeof schema.$ref === 'string' ? schema.$ref.slice('#/$defs/'.length) : '';
  const { type, items = {}, properties = {} } = part ? (parts as Record<string, JsonSchema>)[part]! : schema;
  if (Array.isArray(value)) return value.map((item) => withoutQuotes(item, items as JsonSchema, parts));
  if (isRecord(value)) {
    const schemas = new Map(Object.entries(properties as Record<string, JsonSchema>));
    const fields = Object.entries(value);
    return Object.fromEntries(
      fields.map(([name, field]) => [name, withoutQuotes(field, schemas.get(name) ?? {}, parts)]),
    );
  }
  if (typeof value !== 'string') return value;
  const word = value.trim().toLowerCase();
  if (type === 'boolean') return word === 'true' || (word === 'false' ? false : value);
  const [, number] = (type === 'number' && /^#?(-?\d+(?:\.\d+)?)$/.exec(word)) || [];
  return number ? Number(number) : value;
}

/**
 * Only the root is checked: its required fields and their basic types. What lies deeper is cleaned piece by piece
 * where it is used, and a strict check here would throw whole replies away for one bad piece.
 */
function rootProblem(value: Record<string, unknown>, schema: JsonSchema): string | null {
  const properties = (schema.properties ?? {}) as Record<string, { type?: string | string[] }>;
  for (const name of (schema.required ?? []) as string[]) {
    if (!(name in value)) return `回复缺少字段 ${name}`;
    const types = [properties[name]?.type ?? []].flat();
    if (types.length > 0 && !types.some((type) => hasType(value[name], type))) {
      return `回复的字段 ${name} 类型不对`;
    }
  }
  return null;
}

function hasType(value: unknown, type: string): boolean {
  switch (type) {
    case 'array':
      return Array.isArray(value);
    case 'object':
      return isRecord(value);
    case 'integer':
      return Number.isInteger(value);
    case 'null':
      return value === null;
    default:
      return typeof value === type;
  }
}
