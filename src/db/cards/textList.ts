/*
 * Reads a stored JSON list and drops items that aren't strings.
 */
import { parseList } from '../storedJson.ts';

export function parseTextList(json: string): string[] {
  return parseList(json).filter((item) => typeof item === 'string');
}
