/** What the canvas needs of an open map: its stores, its card state, and the edits that change its structure. */
import type { CardUiState } from './card/state.ts';
import type { CanvasViewStore, MindmapStore, ReorderPosition } from './stores.ts';

export interface CanvasScope {
  mm: MindmapStore;
  cv: CanvasViewStore;
  render: CardUiState;
  edits: MapEdits;
  /** For maps that open without the decks that closed cards don't show. Both reject when the host is away. */
  decks?: { bring(nodeIds: Iterable<string>): Promise<void>; bringAll(): Promise<void> };
  undo: { undo(): Promise<void>; redo(): Promise<void>; canUndo(): boolean; canRedo(): boolean };
  /** Whether this map is the one in front: only its canvas takes keys. */
  foreground(): boolean;
  playback?: { active(): boolean };
  recall?: { exit(): void };
}

/**
 * The changes of a map's structure that mouse, keyboard, menus and undo share. The host makes each one whole or not at
 * all; then the store shows it, one undo step is recorded and the engine does one `relayout`. None of them rejects: the
 * user is told what has failed, and the map looks as the host has it.
 */
export interface MapEdits {
  /**
   * Hangs a node with its subtree under another parent, last among its children, and unfolds that. Anchor of the layout:
   * the new parent.
   * False when it was refused (same parent, own descendant, missing node) or has failed: the node is where it was.
   */
  reparent(nodeId: string, parentId: string): Promise<boolean>;
  /** Puts a node beside one of its siblings. Anchor: that sibling. False when it was refused or has failed. */
  reorder(nodeId: string, siblingId: string, position: ReorderPosition): Promise<boolean>;
  /**
   * Deletes every selected node with its subtree, clears the selection and centres the parent of the first selected
   * node when it is still there.
   */
  deleteSelected(): Promise<void>;
  /** Deletes one node with its subtree, leaves the selection alone and centres the parent. */
  deleteSubtree(nodeId: string): Promise<void>;
  /** Folds or unfolds a node that has children. Anchor: the node. */
  toggleCollapsed(nodeId: string): Promise<void>;
  /**
   * Unfolds a node on this page only and records it for undo, without a write to the database and without a layout:
   * the caller lays out for what it is about to show.
   */
  unfold(nodeId: string): void;
  /** Adds a last child, unfolds its parent and centres the new node; gives its key, or null when it has failed. */
  addChild(parentId: string, fields?: NewChildFields): Promise<string | null>;
}

export interface NewChildFields {
  title: string;
  content: string;
  /** The node asks about a passage, and the next AI answer goes to it. */
  from_question: boolean;
}
