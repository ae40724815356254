/** Finds the card that a model means. */
import { trimmedText } from '../shared/looseValues.ts';
import type { MindmapNode } from '../shared/records/mindmap.ts';
import { titleKey } from '../shared/titleKey.ts';

/** By its id, also as a text, else by a title that only one of the candidates has. */
export function resolveNodeRef(
  { node_id, node_title }: { node_id?: unknown; node_title?: unknown },
  candidates: readonly Pick<MindmapNode, 'id' | 'title'>[],
): number | null {
  const id = typeof node_id === 'string' && node_id.trim() !== '' ? Number(node_id) : node_id;
  if (candidates.some((node) => node.id === id)) return id as number;
  const key = titleKey(node_title);
  const [match, ...others] = key === '' ? [] : candidates.filter((node) => titleKey(node.title) === key);
  return match && others.length === 0 ? match.id : null;
}

/** The cards that a model names in a list, by id or title. */
export function readNodeReferences(value: unknown): (number | string)[] {
  if (!Array.isArray(value)) return [];
  return value.flatMap((item) => (Number.isFinite(item) ? item : trimmedText(item) || []));
}
