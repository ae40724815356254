import type { Mindmap } from '../../shared/records/mindmap.ts';

/** A map with its root, made in one call: one that lost its root on the way could never be written on. */
export async function createTitledMap(title: string): Promise<Mindmap> {
  const [map] = await desktopAPI.db.importMindmaps([
    {
      mindmap: { title, description: '', visibility: 'private' },
      nodes: [{ parent: null, node_type: 'root', title }],
      edges: [],
    },
  ]);
  return map!;
}
