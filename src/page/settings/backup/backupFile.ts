/** The file that holds all maps with their pictures. It is written and read in pieces, as it can be longer than any text. */
import { isRecord } from '../../../shared/looseValues.ts';
import type { Mindmap, MindmapCopy, MindmapEdge, MindmapNode } from '../../../shared/records/mindmap.ts';
import type { StoredPicture } from '../../../shared/records/system.ts';
import { type Chunks, readListedObjects } from './listedObjects.ts';

export type SavedMap = Mindmap & { nodes: MindmapNode[]; edges: MindmapEdge[] };

interface BackupContent {
  /** In milliseconds. */
  exportedAt: number;
  mindmaps: AsyncIterable<SavedMap>;
  /** Asked for when all maps are written. */
  pictures: AsyncIterable<StoredPicture>;
}

export async function writeBackup({ exportedAt, mindmaps, pictures }: BackupContent): Promise<Blob> {
  const pieces: Blob[] = [];
  const write = (text: string) => pieces.push(new Blob([text]));
  const writeList = async (records: AsyncIterable<object>) => {
    let separator = '';
    for await (const record of records) {
      write(`${separator}\n    ${JSON.stringify(record, null, 2).replaceAll('\n', '\n    ')}`);
      separator = ',';
    }
  };
  write(`{\n  "version": 1,\n  "exportedAt": ${exportedAt},\n  "mindmaps": [`);
  await writeList(mindmaps);
  write('\n  ],\n  "pictures": [');
  await writeList(pictures);
  write('\n  ]\n}');
  return new Blob(pieces, { type: 'application/json' });
}

export class NoBackup extends Error {
  constructor() {
    super('无效的备份文件');
  }
}

/** Fails at the end of a file that is no backup, and where it is damaged inside. */
export async function* readBackup(chunks: Chunks): AsyncGenerator<MindmapCopy | StoredPicture> {
  for await (const { list, text } of readListedObjects(chunks)) {
    const value = JSON.parse(text);
    if (list === 'mindmaps') yield copyMap(value);
    else if (list === 'pictures') yield value;
    else if (!list && !(Array.isArray(value?.mindmaps) && value.mindmaps.every(isRecord)))
      throw new NoBackup();
  }
}

/** A record of a file that anyone may have written or changed. */
type FromFile<T> = { [Field in keyof T]?: T[Field] | null };
type FileNode = FromFile<MindmapNode>;
type FileMap = FromFile<Mindmap> & { nodes?: FileNode[] | null; edges?: FromFile<MindmapEdge>[] | null };

/** Belongs to this computer, or to the map that was: a copy has its own. */
type LeftBehind =
  | 'id'
  | 'mindmap_id'
  | 'parent_id'
  | 'source_node_id'
  | 'target_node_id'
  | 'created_at'
  | 'updated_at'
  | 'version'
  | 'archived'
  | 'view_state'
  | 'style'
  | 'source_doc'
  | 'source_chunk'
  | 'no_cards'
  | 'recall_score';
/** The compiler asks for every other field, also for one that is new. */
type ComesBack<Stored> = Record<Exclude<keyof Stored, LeftBehind>, unknown>;

function copyMap(map: FileMap): MindmapCopy {
  const nodes = map.nodes ?? [];
  const edges = map.edges ?? [];
  if (![nodes, edges].every((records) => Array.isArray(records) && records.every(isRecord)))
    throw new NoBackup();
  const ordered = parentsFirst(nodes);
  const places = new Map(ordered.map((node, place) => [node.id, place]));
  const placeOf = (id: number | null | undefined) => (id ? places.get(id) : undefined);

  return {
    mindmap: {
      title: map.title || 'Imported Mindmap',
      description: map.description || '',
      visibility: map.visibility || 'private',
      layout_mode: map.layout_mode || 'hierarchical',
    } satisfies ComesBack<Mindmap>,
    nodes: ordered.map((node, place) => {
      const parent = placeOf(node.parent_id) ?? place;
      return {
        // In a loop of parents one of them comes later than its child.
        parent: parent < place ? parent : null,
        node_type: node.node_type || 'branch',
        title: node.title || '',
        content: node.content || '',
        description: node.description || '',
        pos_x: node.pos_x ?? 0,
        pos_y: node.pos_y ?? 0,
        level: node.level ?? 0,
        sort_order: node.sort_order ?? 0,
        collapsed: Number(node.collapsed) === 1,
      } satisfies ComesBack<MindmapNode> & { parent: unknown };
    }),
    edges: edges.flatMap((edge) => {
      const source = placeOf(edge.source_node_id);
      const target = placeOf(edge.target_node_id);
      if (source === undefined || target === undefined) return [];
      const copy = { edge_type: edge.edge_type || 'parent_child' } satisfies ComesBack<MindmapEdge>;
      return { source, target, ...copy };
    }),
  };
}

/** By level, except that a parent always precedes its children: cards of a lesson are stored with level 0 at any depth. */
function parentsFirst(nodes: FileNode[]): FileNode[] {
  const byLevel = [...nodes].sort((a, b) => (a.level ?? 0) - (b.level ?? 0));
  const byId = new Map(nodes.map((node) => [node.id, node]));
  const met = new Set<FileNode>();
  return byLevel.flatMap((node) => {
    const line: FileNode[] = [];
    for (let next: FileNode | undefined = node; next && !met.has(next); next = parentOf(next)) {
      met.add(next);
      line.push(next);
    }
    return line.reverse();
  });

  function parentOf({ parent_id }: FileNode): FileNode | undefined {
    return parent_id ? byId.get(parent_id) : undefined;
  }
}
