/** All maps in one JSON file for the user to keep, and back from such a file as new maps. */
import { createSignal } from 'solid-js';
import { errorMessage } from '../../../shared/errorMessage.ts';
import type { Mindmap, MindmapCopy, MindmapEdge, MindmapNode } from '../../../shared/records/mindmap.ts';
import { chooseFile, offerDownload } from './files.ts';

interface BackupFile {
  version: 1;
  /** In milliseconds. */
  exportedAt: number;
  mindmaps: (Mindmap & { nodes: MindmapNode[]; edges: MindmapEdge[] })[];
}

const [running, setRunning] = createSignal(false);
/** Known here, as the work goes on when its screen is left: begun again, an import would bring every map in twice. */
export const isBackupRunning = running;

export async function exportBackup(): Promise<void> {
  setRunning(true);
  try {
    const file: BackupFile = { version: 1, exportedAt: Date.now(), mindmaps: [] };
    for (const { id } of await desktopAPI.db.listMindmaps()) {
      const content = await desktopAPI.db.readMindmap(id);
      if (content) file.mindmaps.push({ ...content.mindmap, nodes: content.nodes, edges: content.edges });
    }
    const date = new Date(file.exportedAt).toISOString().slice(0, 10);
    offerDownload(`quorvantile-backup-${date}.json`, JSON.stringify(file, null, 2));
  } catch (error) {
    console.error('Failed to export data:', error);
    alert(`导出失败: ${errorMessage(error)}`);
  }
  setRunning(false);
}

export async function importBackup(): Promise<void> {
  const file = await chooseFile('.json');
  if (!file) return;
  setRunning(true);
  try {
    const copies = readBackup(await file.text());
    if (copies) await desktopAPI.db.importMindmaps(copies);
    alert(copies ? `成功导入 ${copies.length} 张思维导图` : '无效的备份文件');
  } catch (error) {
    console.error('Failed to import data:', error);
    alert(`导入失败: ${errorMessage(error)}`);
  }
  setRunning(false);
}

/** A record of a file that anyone may have written or changed. */
type FromFile<T> = { [Field in keyof T]?: T[Field] | null };
type FileNode = FromFile<MindmapNode>;
type FileMap = FromFile<Mindmap> & { nodes?: FileNode[] | null; edges?: FromFile<MindmapEdge>[] | null };

/** The whole file is read before the first map is made; null when it is no backup, or is damaged inside. */
export function readBackup(text: string): MindmapCopy[] | null {
  const mindmaps = (JSON.parse(text) as { mindmaps?: FileMap[] } | null)?.mindmaps;
  if (!Array.isArray(mindmaps)) return null;
  try {
    return mindmaps.map(copyMap);
  } catch {
    return null;
  }
}

function copyMap({ nodes, edges, ...map }: FileMap): MindmapCopy {
  const ordered = parentsFirst(nodes ?? []);
  const places = new Map(ordered.map((node, place) => [node.id, place]));
  const placeOf = (id: number | null | undefined) => (id ? places.get(id) : undefined);

  return {
    mindmap: {
      title: map.title || 'Imported Mindmap',
      description: map.description || '',
      visibility: map.visibility || 'private',
      layout_mode: map.layout_mode || 'hierarchical',
    },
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
      };
    }),
    edges: (edges ?? []).flatMap((edge) => {
      const source = placeOf(edge.source_node_id);
      const target = placeOf(edge.target_node_id);
      if (source === undefined || target === undefined) return [];
      return { source, target, edge_type: edge.edge_type || 'parent_child' };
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
