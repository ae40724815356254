/** Finds the cards that a model means. */
import { trimmedText } from '../shared/looseValues.ts';
import type { MindmapNode } from '../shared/records/mindmap.ts';
import { titleKey } from '../shared/titleKey.ts';

type Candidate = Pick<MindmapNode, 'id' | 'title'>;

/** A number is an id. A text is a title, or else an id as the outline shows it. */
function nodesMeant(reference: unknown, nodes: readonly Candidate[]): Candidate[] {
  const key = titleKey(reference);
  const isText = typeof reference === 'string' && key !== '';
  const named = isText ? nodes.filter(({ title }) => titleKey(title) === key) : [];
  return named.length > 0 ? named : nodes.filter(({ id }) => String(id) === key.replace(/^#/, ''));
}

/** The ids of the cards in a list of references; of equal titles the first card is meant. */
export function findNodes(references: readonly unknown[], nodes: readonly Candidate[]): number[] {
  return references.flatMap((reference) => nodesMeant(reference, nodes)[0]?.id ?? []);
}

/** For what belongs to a single card: by its id, else by a title that only one of the candidates has. */
export function resolveNodeRef(
  { node_id, node_title }: { node_id?: unknown; node_title?: unknown },
  candidates: readonly Candidate[],
): number | null {
  const meant = [node_id, node_title].map((reference) => nodesMeant(reference, candidates));
  const [node] = meant.find(({ length }) => length === 1) ?? [];
  return node?.id ?? null;
}

/** The cards that a model names in a list, by id or title. */
export function readNodeReferences(value: unknown): (number | string)[] {
  if (!Array.isArray(value)) return [];
  return value.flatMap((item) => (Number.isFinite(item) ? item : trimmedText(item) || []));
}
