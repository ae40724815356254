/** The nodes that a teaching turn names for its play list: by title, or by id. */
import type { MindmapNode } from '../records/mindmap.ts';
import { titleKey } from '../titleKey.ts';

/** Titles to ids; of equal titles the first node wins. Expects the nodes by `sort_order` and id. */
export function playbillTitles(nodes: readonly Pick<MindmapNode, 'id' | 'title'>[]): Map<string, number> {
  const titles = new Map<string, number>();
  for (const { id, title } of nodes) {
    const key = titleKey(title);
    if (key && !titles.has(key)) titles.set(key, id);
  }
  return titles;
}

/** A title wins over reading the text as a number. */
export function resolvePlaybillNodeRef(
  reference: number | string,
  ids: ReadonlySet<number>,
  titles: ReadonlyMap<string, number>,
): number | null {
  const known = (id: number | undefined) => (id !== undefined && ids.has(id) ? id : null);
  if (typeof reference === 'number') return known(reference);
  const key = titleKey(reference);
  return known(titles.get(key)) ?? (/^\d+$/.test(key) ? known(Number(key)) : null);
}
