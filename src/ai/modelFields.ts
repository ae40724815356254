/** Reads a model's reply that should be one JSON object. */
import { isRecord } from '../shared/looseValues.ts';
import type { JsonSchema } from './structuredReply.ts';

/** Whether a text was meant as an object. Others are the prose of a model that ignored the schema. */
export const isBrokenObject = (text: string) => /^(?:\[?\s*\{|<response_schema>)/.test(text);

/**
 * An object with none of the fields that were asked for is no reply. Where all of them may be left out, an empty one is.
 */
export function isReplyTo(value: unknown, schema: JsonSchema): value is Record<string, unknown> {
  if (!isRecord(value)) return false;
  const names = Object.keys(value);
  return names.length > 0 ? names.some((name) => name in (schema.properties as object)) : !schema.required;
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
