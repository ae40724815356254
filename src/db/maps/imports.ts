/**
 * Maps that come from a file, a part at a time, so that others can go on working meanwhile. Their cards are stored before
 * the maps are, where no page finds them; then all maps appear together, or none does.
 */
import { randomUUID } from 'node:crypto';
import { cutIntoParts } from '../../shared/mapParts.ts';
import type { Mindmap, MindmapCopy, MindmapInput, MindmapPart } from '../../shared/records/mindmap.ts';
import { getDatabase } from '../index.ts';
import { untilOurTurn } from '../otherPrograms.ts';
import { isHeldByOthers } from '../passingFailure.ts';
import { storeTogether } from '../storeTogether.ts';
import { createMindmap, deleteMindmap } from './mindmaps.ts';
import { addEdge, addNode } from './rows.ts';

interface Import {
  maps: { id: number; input: MindmapInput }[];
  /** Of the latest map, in the order in which its cards came. */
  nodeIds: number[];
  expiry?: NodeJS.Timeout;
}

/** Whoever has sent nothing for so long has gone. */
const EXPIRES_MS = 600_000;

const imports = new Map<string, Import>();

/** Without an id a new import begins. After a failure nothing is left of it. */
export function importPart(importId: string | null, part: MindmapPart): string {
  const id = importId ?? randomUUID();
  const current = importId === null ? { maps: [], nodeIds: [] } : findImport(importId);
  imports.set(id, current);
  clearTimeout(current.expiry);
  current.expiry = setTimeout(dropImport, EXPIRES_MS, id).unref();
  try {
    storeTogether(() => storePart(current, part));
  } catch (error) {
    // While another program holds the file nothing of the part is written, and the same call comes again.
    if (!isHeldByOthers(error)) dropImport(id);
    throw error;
  }
  return id;
}

function storePart(current: Import, { mindmap, nodes, edges }: MindmapPart): void {
  if (mindmap) {
    current.maps.push({ id: reserveMapId(mindmap), input: mindmap });
    current.nodeIds = [];
  }
  const { maps, nodeIds } = current;
  const mindmap_id = maps.at(-1)!.id;
  for (const { parent, ...node } of nodes) {
    nodeIds.push(addNode({ ...node, mindmap_id, parent_id: parent === null ? null : nodeIds[parent] }));
  }
  for (const { source, target, edge_type } of edges) {
    addEdge({ mindmap_id, source_node_id: nodeIds[source]!, target_node_id: nodeIds[target]!, edge_type });
  }
}

/** An id that was given once is never given again. */
function reserveMapId(input: MindmapInput): number {
  const { id } = createMindmap(input);
  deleteMindmap(id);
  return id;
}

export function finishImport(importId: string): Mindmap[] {
  const { maps } = findImport(importId);
  const made = storeTogether(() => maps.map(({ id, input }) => createMindmap(input, id)));
  endImport(importId);
  return made;
}

function dropImport(id: string): void {
  for (const map of endImport(id).maps) deleteMindmap(map.id);
}

function findImport(id: string): Import {
  const found = imports.get(id);
  if (!found) throw new Error('导入中断了，什么也没有导入，请重新导入');
  return found;
}

function endImport(id: string): Import {
  const ended = findImport(id);
  clearTimeout(ended.expiry);
  imports.delete(id);
  return ended;
}

/** All of them or none: begun again after a failure, an import would bring the first ones in twice. */
export async function importMindmaps(copies: readonly MindmapCopy[]): Promise<Mindmap[]> {
  let importId: string | null = null;
  for (const copy of copies) {
    for (const part of cutIntoParts(copy)) {
      await untilOurTurn();
      importId = importPart(importId, part);
    }
  }
  return importId === null ? [] : finishImport(importId);
}

/** What is left of imports that the end of the program has cut off. Asks the index alone: the cards weigh too much. */
export function deleteUnfinishedImports(): void {
  for (const table of ['nodes', 'edges']) {
    const lost = `SELECT mindmap_id FROM ${table} EXCEPT SELECT id FROM mindmaps`;
    getDatabase().exec(`DELETE FROM ${table} WHERE mindmap_id IN (${lost})`);
  }
}
