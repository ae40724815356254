/**
 * The undo history of one open map. A step reverses a change in the database and then in the store; one that fails is
 * taken back and its command stays where it was.
 */
import { createSignal } from 'solid-js';
import type { MindmapEdge, MindmapNode } from '../../shared/records/mindmap.ts';
import {
  canHangUnder,
  changeFields,
  type Deleted,
  deleteSubtrees,
  lastPlaceUnder,
  moveNode,
  type NodeFields,
  restoreDeleted,
} from './changes.ts';
import { type Direction, EMPTY_HISTORY, isNewestTurn, moved, recorded, type UndoCommand } from './history.ts';
import type { OpenMap } from './openMap.ts';

type CommandType = UndoCommand['type'];
type CommandOf<Type extends CommandType> = Extract<UndoCommand, { type: Type }>;

/** Carries a command out in one direction and gives the command that belongs on the other stack. */
type Steps = {
  [Type in CommandType]: (command: CommandOf<Type>, direction: Direction) => Promise<UndoCommand>;
};

const FAILURES: { [Type in CommandType]: Record<Direction, string> } = {
  EDIT_NODE: { undo: 'update node', redo: 'update node' },
  CREATE_NODE: { undo: 'delete node', redo: 'create node' },
  DELETE_SUBTREE: { undo: 're-create node', redo: 'delete node' },
  TOGGLE_COLLAPSE: { undo: 'update node', redo: 'update node' },
  REPARENT: { undo: 'restore node parent', redo: 'update node' },
  REORDER: { undo: 'restore sort_order', redo: 'update sort_order' },
  AI_TURN_MARKER: { undo: '', redo: '' },
};

export function createUndoManager(map: OpenMap) {
  const { mm } = map;
  const [history, setHistory] = createSignal(EMPTY_HISTORY);
  let lastTurn = 0;

  const record = (command: UndoCommand) => void setHistory((before) => recorded(before, command));

  async function removeNodes(tops: MindmapNode[]): Promise<Deleted | undefined> {
    if (tops.length === 0) return;
    const { deleted, errors } = await deleteSubtrees(mm, tops);
    if (errors.length > 0) {
      if (deleted.records.nodes.length > 0) await restoreDeleted(mm, deleted);
      throw errors[0];
    }
    map.cv.clearSelection();
    map.relayout();
    return deleted;
  }

  async function bringBack(deleted: Deleted): Promise<void> {
    await restoreDeleted(mm, deleted);
    map.relayout();
  }

  /** A command whose node is gone does nothing, and still changes stacks. */
  async function setFields(changes: [string, NodeFields][]): Promise<void> {
    await changeFields(mm, new Map(changes.filter(([key]) => mm.mindmapState.nodes.has(key))));
  }

  const steps: Steps = {
    async EDIT_NODE(command, direction) {
      await setFields([[command.nodeId, direction === 'undo' ? command.before : command.after]]);
      return command;
    },
    async CREATE_NODE(command, direction) {
      if (direction === 'undo') {
        const node = mm.mindmapState.nodes.get(command.nodeId);
        return { ...command, deleted: await removeNodes(node ? [node] : []) };
      }
      if (command.deleted) await bringBack(command.deleted);
      return { ...command, deleted: undefined };
    },
    async DELETE_SUBTREE(command, direction) {
      const { deleted } = command;
      if (direction === 'undo') {
        await bringBack(deleted);
        return command;
      }
      const tops = topNodes(deleted.records.nodes).filter((node) =>
        mm.mindmapState.nodes.has(String(node.id)),
      );
      return { ...command, deleted: (await removeNodes(tops)) ?? deleted };
    },
    async TOGGLE_COLLAPSE(command, direction) {
      const { nodeId, wasCollapsed } = command;
      const collapsed = direction === 'undo' ? wasCollapsed : 1 - wasCollapsed;
      await setFields([[nodeId, { collapsed }]]);
      map.relayout(nodeId);
      return command;
    },
    async REPARENT(command, direction) {
      const { nodes } = mm.mindmapState;
      const { nodeId, oldParentId, oldLevel, oldSortOrder, oldEdge, newEdge } = command;
      const parentId = direction === 'undo' ? oldParentId : newEdge.source_node_id;
      if (!canHangUnder(nodes, nodeId, parentId)) return command;
      const node = nodes.get(nodeId)!;
      if (direction === 'undo') {
        const place = { parent_id: parentId, level: oldLevel, sort_order: oldSortOrder };
        await moveNode(mm, node, place, oldEdge);
      } else {
        await moveNode(mm, node, lastPlaceUnder(nodes, nodes.get(String(parentId))!), newEdge);
      }
      map.relayout();
      return command;
    },
    async REORDER(command, direction) {
      await setFields(
        command.orders.map(({ nodeId, before }, place) => [
          nodeId,
          { sort_order: direction === 'undo' ? before : place },
        ]),
      );
      map.relayout();
      return command;
    },
    AI_TURN_MARKER: async (marker) => marker,
  };

  /** Whether there was a step and it has succeeded. */
  async function step(direction: Direction): Promise<boolean> {
    const command = history()[direction].at(-1);
    if (!command) return false;
    try {
      const carryOut = steps[command.type] as (
        command: UndoCommand,
        direction: Direction,
      ) => Promise<UndoCommand>;
      const reverse = await carryOut(command, direction);
      setHistory((before) => moved(before, direction, command, reverse));
      return true;
    } catch (error) {
      console.error(`[${direction}] failed to ${FAILURES[command.type][direction]} in DB:`, error);
      // The page may be behind: without the current records, the same step would fail for ever.
      map.reload();
      return false;
    }
  }

  return {
    canUndo: () => history().undo.length > 0,
    canRedo: () => history().redo.length > 0,
    undo: () => map.inTurn(async () => void (await step('undo'))),
    redo: () => map.inTurn(async () => void (await step('redo'))),
    clearUndoHistory: () => void setHistory(EMPTY_HISTORY),

    recordEditNode: (nodeId: string, before: NodeFields, after: NodeFields) =>
      record({ type: 'EDIT_NODE', nodeId, before, after }),
    recordCreateNode: (nodeId: string) => record({ type: 'CREATE_NODE', nodeId }),
    recordDeleteSubtree: (deleted: Deleted) => record({ type: 'DELETE_SUBTREE', deleted }),
    recordToggleCollapse: (nodeId: string, wasCollapsed: number) =>
      record({ type: 'TOGGLE_COLLAPSE', nodeId, wasCollapsed }),
    recordReparent: (
      nodeId: string,
      oldParentId: number | null,
      oldLevel: number,
      oldSortOrder: number,
      oldEdge: MindmapEdge | null,
      newEdge: MindmapEdge,
    ) => record({ type: 'REPARENT', nodeId, oldParentId, oldLevel, oldSortOrder, oldEdge, newEdge }),
    recordReorder: (orders: CommandOf<'REORDER'>['orders']) => record({ type: 'REORDER', orders }),

    /** Marks where the changes of an AI turn begin; gives the turn's number. */
    pushAiTurnMarker(turn = lastTurn + 1): number {
      lastTurn = Math.max(lastTurn, turn);
      record({ type: 'AI_TURN_MARKER', id: turn });
      return turn;
    },
    /** Undoes everything since the marker of a turn. Only the newest turn can be undone this way. */
    undoAiTurn: (turn: number) =>
      map.inTurn(async () => {
        if (!isNewestTurn(history(), turn)) return;
        while (history().undo.at(-1)?.type !== 'AI_TURN_MARKER') if (!(await step('undo'))) return;
        setHistory(({ undo, redo }) => ({ undo: undo.slice(0, -1), redo }));
      }),
  };
}

export type UndoManager = ReturnType<typeof createUndoManager>;

/** The nodes of a deletion whose parents were not deleted. */
function topNodes(nodes: readonly MindmapNode[]): MindmapNode[] {
  const ids = new Set<number | null>(nodes.map((node) => node.id));
  return nodes.filter((node) => !ids.has(node.parent_id));
}
