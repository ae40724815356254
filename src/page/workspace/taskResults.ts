/** Turns the result of a finished AI task into nodes and texts of its map. */
import { batch } from 'solid-js';
import type { MindmapNode, TreeItem } from '../../shared/records/mindmap.ts';
import type { Task } from '../../shared/records/task.ts';
import { findRootNode } from '../../shared/tree.ts';
import { type NodeFields, sameFields } from './changes.ts';
import { findWorkspace, openWorkspace } from './registry.ts';
import type { WorkspaceScope } from './scope.ts';

/**
 * The answer to a generate, expand or source_map task. The result arrives as unknown and is only
 * cast to this, so nothing checks its form at run time.
 */
interface TreeResult {
  nodes: TreeItem[];
}

/**
 * The answer to an enrich or correct task. Enriching reads the description alone; correcting takes
 * whichever of the three texts is there.
 */
interface TextResult {
  title?: string;
  content?: string;
  description: string;
}

/** What the editor page keeps of the passages on which the last generated map was grounded. */
interface RagSource {
  /**
   * Only the path of the first passage goes with the new map.
   */
  doc_filepath: string;
  doc_filename: string;
  chunk_content: string;
}

/** Every page that has the map open does this; the host writes what a task has made only once. */
export async function applyTaskResult(task: Task, result: unknown): Promise<void> {
  // This needs no open workspace, as the nodes go into a new map rather than into the one of the
  // task.
  if (task.task_type === 'generate') return openGeneratedMap(task, result as TreeResult);
  const workspace = findWorkspace(task.mindmap_id);
  if (!workspace) return;
  void workspace.loadNow();
  const { scope } = workspace;
  await scope.inTurn(async () => {
    // Looked up inside the turn, so that the steps queued before are done and a card they have
    // deleted is not found here.
    const { nodes } = scope.mm.mindmapState;
    const node = nodes.get(String(task.node_id));
    switch (task.task_type) {
      case 'expand':
        return insertBelow(scope, node, task, result as TreeResult);
      case 'source_map':
        // Goes below the root, whatever node the task names.
        return insertBelow(scope, findRootNode(nodes), task, result as TreeResult);
      case 'enrich':
        return enrichNode(scope, task, result as TextResult);
      case 'correct':
        return correctNode(scope, node, task, result as TextResult);
    }
  });
}

async function insertBelow(
  { mm, relayout }: WorkspaceScope,
  parent: MindmapNode | undefined,
  { id: task_id }: Task,
  { nodes: items }: TreeResult,
): Promise<void> {
  // Without its parent, or with an empty list, nothing is written and no card is unfolded.
  if (!parent || items.length === 0) return;
  const { id: parent_id, mindmap_id } = parent;
  const inserted = await desktopAPI.db.insertNodeTree({ task_id, mindmap_id, parent_id, items });
  // The records must be there and the parent unfolded before the layout is made, or it would leave
  // out the new cards. The batch lets what depends on them see it all as one change.
  batch(() => {
    mm.addRecords(inserted);
    mm.updateNode(String(parent_id), { collapsed: 0 });
    relayout(String(parent_id));
  });
}

async function enrichNode(
  { mm }: WorkspaceScope,
  { id: task_id, node_id }: Task,
  { description }: TextResult,
): Promise<void> {
  // A blank answer must not wipe out the description that is there.
  if (node_id === null || !description.trim()) return;
  // Also a node that only another device shows yet must get its answer.
  const stored = await desktopAPI.db.writeTaskTexts({ task_id, id: node_id, description });
  // Shows the text that the host gives back, not the one sent to it, so that page and host agree.
  mm.updateNode(String(node_id), { description: stored.description });
}

async function correctNode(
  { mm, cv, undo }: WorkspaceScope,
  node: MindmapNode | undefined,
  { id: task_id }: Task,
  result: TextResult,
): Promise<void> {
  if (!node) return;
  const nodeId = String(node.id);
  const fields: NodeFields = {};
  // Keeps only texts that say something new. With the title 'A' on the card, a result of ' A ' for
  // the title, 'x' for the content and '' for the description leaves just { content: 'x' }.
  for (const field of ['title', 'content', 'description'] as const) {
    const text = result[field]?.trim();
    if (text && text !== node[field]) fields[field] = text;
  }
  if (Object.keys(fields).length === 0) return;
  const record = await desktopAPI.db.writeTaskTexts({ task_id, id: node.id, ...fields });
  const stored = sameFields(record, fields);
  mm.updateNode(nodeId, stored);
  undo.recordEditNode(nodeId, sameFields(node, fields), stored);
  cv.setHighlightedNodes(new Set([nodeId]));
}

async function openGeneratedMap(task: Task, { nodes: items }: TreeResult): Promise<void> {
  const { prompt, mindmap_id } = JSON.parse(task.input_params) as { prompt?: string; mindmap_id?: number };
  const title = prompt || 'AI Generated Mindmap';
  // These sources belong to the map named in the task's input, not to the one about to be made.
  const sources = mindmap_id ? await readSources(mindmap_id) : {};
  const { mindmap } = await desktopAPI.db.insertNodeTree({
    task_id: task.id,
    new_map: { title, ...sources },
    items,
  });
  if (mindmap) openWorkspace(mindmap);
}

/**
 * A failure here is logged and gives no sources, so it costs the new map its passages but not its
 * existence.
 */
async function readSources(mindmapId: number): Promise<{ source_doc?: string; source_chunk?: string }> {
  try {
    const sources = (await desktopAPI.settings.getSetting(`rag_sources_${mindmapId}`)) as RagSource[] | null;
    if (!sources?.length) return {};
    const blocks = sources.map(
      ({ doc_filename, chunk_content }, index) =>
        `### 来源 ${index + 1}（${doc_filename}）\n\n${chunk_content}`,
    );
    // A single passage is kept as it is. Two or more are each put under a numbered heading with
    // the file name, and divided by rules.
    return {
      source_doc: sources[0]!.doc_filepath,
      source_chunk: sources.length === 1 ? sources[0]!.chunk_content : blocks.join('\n\n---\n\n'),
    };
  } catch (error) {
    console.error('Failed to load stored sources:', error);
    return {};
  }
}
