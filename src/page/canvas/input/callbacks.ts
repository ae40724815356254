/** What the canvas leaves to the screen around it; a missing one turns its gesture into nothing. */
import type { MasteryState } from '../../../shared/records/flashcard.ts';

export interface MasteryHover {
  level: MasteryState;
  title: string;
  /** The card's top-left corner, where the dot sits, in window coordinates. */
  x: number;
  y: number;
}

export interface CanvasInteractionCallbacks {
  onNodeDoubleClick?(nodeId: string): void;
  /** With the pointer's window coordinates. */
  onNodeContextMenu?(nodeId: string, x: number, y: number): void;
  /** The finger that has opened the menu goes on, and drags the node. */
  onNodeContextMenuLeft?(): void;
  onAskAboutSelection?(nodeId: string, text: string): void;
  /** Without a page, the whole deck. */
  onPlaySlides?(nodeId: string, page: number | null): void;
  onToggleAnimation?(nodeId: string, page: number): void;
  onFlashcardBadge?(nodeId: string): void;
  onRecall?(nodeId: string): void;
  onMasteryDotHover?(hover: MasteryHover | null): void;
  /** The document that a node was made from. */
  onOpenSource?(path: string): void;
}
