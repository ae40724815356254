/** Reads a model's reply that should be one JSON object. */
import { isRecord, trimmedText } from '../shared/looseValues.ts';
import type { JsonSchema } from './structuredReply.ts';

/**
 * Null for an answer in plain prose, which is no answer at all: a refusal must never pass for an empty result. A reply
 * of which an object could be saved counts.
 */
export function modelFields(value: unknown): Record<string, unknown> | null {
  if (!isRecord(value)) return null;
  return value.__fallback && !value.__salvaged ? null : value;
}

/** The answer of a model that ignored the schema; null for an object, and for the pieces of a broken one. */
export function proseReply(value: unknown): string | null {
  const text = unreadText(value);
  return text === '' || isBroken(text) ? null : text;
}

/** A reply that was meant as an object, and from which none could be read. */
export function brokenReply(value: unknown): string | null {
  const text = unreadText(value);
  return isBroken(text) ? text : null;
}

const isBroken = (text: string) => /^(?:\{|<response_schema>)/.test(text);

function unreadText(value: unknown): string {
  return isRecord(value) && !modelFields(value) ? trimmedText(value.reply) : '';
}

/** Lists and objects are there as the schema has them; single values may be anything. */
export type ReplyOf<Schema> = Schema extends { type: 'array'; items: infer Item }
  ? ReplyOf<Item>[]
  : Schema extends { properties: infer Properties }
    ? { [Name in keyof Properties]: ReplyField<Properties[Name]> }
    : unknown;

type ReplyField<Schema> = Schema extends { properties: unknown }
  ? ReplyOf<Schema> | undefined
  : ReplyOf<Schema>;

/** Brings a reply into the structure of its schema: a missing list is empty, and what fits nowhere goes. */
export function fitToSchema<Schema extends JsonSchema>(value: unknown, schema: Schema): ReplyOf<Schema> {
  return fitted(value, schema) as ReplyOf<Schema>;
}

function fitted(value: unknown, { type, items, properties }: JsonSchema): unknown {
  if (type === 'array') {
    const list = Array.isArray(value) ? value : [];
    return list.map((item) => fitted(item, items as JsonSchema)).filter((item) => item !== undefined);
  }
  if (!properties) return value;
  if (!isRecord(value)) return undefined;
  const fields = Object.entries(properties as Record<string, JsonSchema>);
  return Object.fromEntries(fields.map(([name, schema]) => [name, fitted(value[name], schema)]));
}
