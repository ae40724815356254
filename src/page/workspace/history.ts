/** The two stacks of an undo history and what lies on them, without what the steps do. */
import type { MindmapEdge } from '../../shared/records/mindmap.ts';
import type { Deleted, NodeFields } from './changes.ts';

export const UNDO_LIMIT = 50;

export type UndoCommand =
  | { type: 'EDIT_NODE'; nodeId: string; before: NodeFields; after: NodeFields }
  /** `deleted` holds the node with all that has come below it, from an undo to its redo. */
  | { type: 'CREATE_NODE'; nodeId: string; deleted?: Deleted }
  | { type: 'DELETE_SUBTREE'; deleted: Deleted }
  | { type: 'TOGGLE_COLLAPSE'; nodeId: string; wasCollapsed: number }
  | {
      type: 'REPARENT';
      nodeId: string;
      oldParentId: number | null;
      oldLevel: number;
      oldSortOrder: number;
      oldEdge: MindmapEdge | null;
      newEdge: MindmapEdge;
    }
  /** The siblings in their new order, each with its `sort_order` before. */
  | { type: 'REORDER'; orders: readonly { nodeId: string; before: number }[] }
  /** Here the changes of an AI turn begin. */
  | { type: 'AI_TURN_MARKER'; id: number };

export type Direction = 'undo' | 'redo';

/** The newest command comes last. */
type UndoHistory = Readonly<Record<Direction, readonly UndoCommand[]>>;

export const EMPTY_HISTORY: UndoHistory = { undo: [], redo: [] };

const pushed = (stack: readonly UndoCommand[], command: UndoCommand) =>
  [...stack, command].slice(-UNDO_LIMIT);

/** A new command ends the way forward. */
export function recorded(history: UndoHistory, command: UndoCommand): UndoHistory {
  return { undo: pushed(history.undo, command), redo: [] };
}

/** Takes a carried-out command off its stack and puts what reverses it onto the other one. */
export function moved(
  history: UndoHistory,
  direction: Direction,
  command: UndoCommand,
  reverse: UndoCommand,
): UndoHistory {
  const from = history[direction].filter((each) => each !== command);
  return direction === 'undo'
    ? { undo: from, redo: pushed(history.redo, reverse) }
    : { undo: pushed(history.undo, reverse), redo: from };
}

/** Whether an AI turn is the newest one that can still be undone. */
export function isNewestTurn(history: UndoHistory, turn: number): boolean {
  return history.undo.findLast((command) => command.type === 'AI_TURN_MARKER')?.id === turn;
}
