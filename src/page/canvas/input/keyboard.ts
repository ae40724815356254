/** The canvas's keys. They work wherever the focus is, but not in a text field, behind a dialog or on a hidden map. */
import { batch } from 'solid-js';
import { childrenInOrder, findRootNode, nodeById } from '../../../shared/tree.ts';
import { copyText } from '../../ui/clipboard.ts';
import type { CanvasEngine } from '../engine/CanvasEngine.ts';
import { isReachedByKey } from './reachedByKey.ts';

const TEXT_FIELDS = 'input, textarea, select, [contenteditable]:not([contenteditable="false"])';

/** Whether a key is meant for the map: not typed into a field, and not behind a dialog. */
export function isForMap({ target }: KeyboardEvent): boolean {
  if (document.querySelector('[aria-modal="true"]')) return false;
  return !(target instanceof Element && target.closest(TEXT_FIELDS));
}

export function createKeyboard(engine: CanvasEngine, openMenu: () => void) {
  const { mm, cv, edits, undo, foreground } = engine.scope;

  /** Only one selected node can be folded, paged or read. */
  function onlySelected(): string | null {
    const { selectedNodeIds } = cv.canvasState;
    const [only] = selectedNodeIds;
    return selectedNodeIds.size === 1 ? only! : null;
  }

  function turnPage(by: number): void {
    const id = onlySelected();
    if (id !== null) engine.setExpandedNodePage(id, engine.getExpandedNodePage(id) + by);
  }

  function toggleCollapsed(): void {
    const id = onlySelected();
    if (id !== null) void edits.toggleCollapsed(id);
  }

  function openFullscreenDescription(): void {
    const nodeId = onlySelected();
    const node = mm.mindmapState.nodes.get(nodeId ?? '');
    if (!node || node.description === '') return;
    const mindmapId = mm.mindmapState.mindmap?.id ?? null;
    window.dispatchEvent(new CustomEvent('fullscreen-description', { detail: { nodeId, mindmapId } }));
  }

  function neighbour(id: string, key: string): string | undefined {
    const { nodes } = mm.mindmapState;
    const node = nodeById(nodes, id);
    if (!node) return undefined;
    const keys = (of: number | string) => childrenInOrder(nodes, of).map((child) => String(child.id));
    if (key === 'ArrowRight') return keys(id)[0];
    if (node.parent_id === null) return undefined;
    if (key === 'ArrowLeft') return String(node.parent_id);
    const siblings = keys(node.parent_id);
    return siblings[siblings.indexOf(id) + (key === 'ArrowUp' ? -1 : 1)];
  }

  /** Whoever has come to the map by keyboard begins at its root. */
  function navigate(key: string): void {
    const [from] = cv.canvasState.selectedNodeIds;
    const { nodes } = mm.mindmapState;
    if (from === undefined && !isReachedByKey(engine.canvas)) return;
    const target = from === undefined ? String(findRootNode(nodes)?.id) : neighbour(from, key);
    if (target === undefined || !nodes.has(target)) return;
    batch(() => {
      if (key === 'ArrowRight' && from !== undefined && nodes.get(from)!.collapsed) edits.unfold(from);
      engine.focusNode(target, 'center-in-viewport');
    });
  }

  /** Elsewhere the browser has a menu of its own. */
  const hasMenuHere = ({ target }: KeyboardEvent) => target === engine.canvas || target === document.body;

  /** What a key does; nothing for a key that isn't the canvas's. */
  function actionOf(event: KeyboardEvent): (() => void) | null {
    const letter = event.ctrlKey || event.metaKey ? event.key.toLowerCase() : '';
    if (letter === 'c') {
      const text = engine.selectedText();
      return text ? () => void copyText(text) : null;
    }
    if (letter === 'z') return () => void (event.shiftKey ? undo.redo() : undo.undo());
    // Those enlarge the page, switch the input method or go back.
    if (event.ctrlKey || event.metaKey || event.altKey) return null;
    switch (event.key) {
      case 'Delete':
      case 'Backspace':
        return () => void edits.deleteSelected();
      case '+':
      case '=':
      case '-':
      case '_':
        return toggleCollapsed;
      case ' ':
        return openFullscreenDescription;
      case 'PageUp':
        return () => turnPage(-1);
      case 'PageDown':
        return () => turnPage(1);
      case 'ArrowUp':
      case 'ArrowDown':
      case 'ArrowLeft':
      case 'ArrowRight':
        return () => navigate(event.key);
      case 'ContextMenu':
        return hasMenuHere(event) ? openMenu : null;
      case 'F10':
        return event.shiftKey && hasMenuHere(event) ? openMenu : null;
      default:
        return null;
    }
  }

  return (event: KeyboardEvent): void => {
    if (!foreground() || !isForMap(event)) return;
    // A button that was reached with the Tab key is pressed with the space bar.
    if (event.key === ' ' && event.target instanceof Element && event.target.matches('button:focus-visible'))
      return;
    if (event.key === 'Escape') engine.setTextSelection(null);
    const action = actionOf(event);
    if (!action) return;
    event.preventDefault();
    action();
  };
}
