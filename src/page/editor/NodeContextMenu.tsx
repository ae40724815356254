import './contextMenu.css';
import { type JSX, onCleanup, onMount, Show } from 'solid-js';
import { Backdrop } from '../ui/Backdrop.tsx';
import { closeOnBack } from '../ui/backButton.ts';

interface NodeContextMenuProps {
  /** The pointer's place in the window. */
  x: number;
  y: number;
  hasChildren: boolean;
  isCollapsed: boolean;
  hasSlides: boolean;
  onEdit: () => void;
  onAddChild: () => void;
  onPlay: () => void;
  onDelete: () => void;
  onToggleCollapse: () => void;
  onRecall: () => void;
  onAIExpand: () => void;
  onAIEnrich: () => void;
  onAICorrect: () => void;
  onShowCards: () => void;
  onClose: () => void;
}

/** Kept free between the menu and the window's edge. */
const EDGE = 8;

/** What can be done with a node, at the pointer. */
export function NodeContextMenu(props: NodeContextMenuProps) {
  let menu!: HTMLDivElement;
  const openedFrom = document.activeElement as HTMLElement | null;

  /** All keys belong to the menu while it is open; the canvas would take Backspace for a deletion. */
  function onKeyDown(event: KeyboardEvent): void {
    event.stopPropagation();
    const items = [...menu.querySelectorAll('button')];
    const at = items.indexOf(document.activeElement as HTMLButtonElement);
    if (event.key === 'Escape') props.onClose();
    else if (event.key === 'ArrowDown') items[(at + 1) % items.length]!.focus();
    else if (event.key === 'ArrowUp') items.at(at <= 0 ? -1 : at - 1)!.focus();
    else return;
    event.preventDefault();
  }

  /** Heard on the way down, past which the click that has opened the menu already is. */
  function onRightClick(event: Event): void {
    event.preventDefault();
    if (!menu.contains(event.target as Node)) props.onClose();
  }

  onMount(() => {
    const { width, height } = menu.getBoundingClientRect();
    menu.style.left = `${Math.max(EDGE, Math.min(props.x, window.innerWidth - width - EDGE))}px`;
    menu.style.top = `${Math.max(EDGE, Math.min(props.y, window.innerHeight - height - EDGE))}px`;
    menu.focus();
    document.addEventListener('keydown', onKeyDown, true);
    document.addEventListener('contextmenu', onRightClick, true);
    onCleanup(() => {
      document.removeEventListener('keydown', onKeyDown, true);
      document.removeEventListener('contextmenu', onRightClick, true);
    });
  });

  closeOnBack(() => props.onClose());
  onCleanup(() => menu.contains(document.activeElement) && openedFrom?.focus());

  const Item = (item: { class?: string; onChoose: () => void; children: JSX.Element }) => (
    <button
      type="button"
      role="menuitem"
      class={`context-menu-item ${item.class ?? ''}`}
      onClick={() => {
        // First, so that a dialog gives the focus back to where the menu had it from.
        props.onClose();
        item.onChoose();
      }}
    >
      {item.children}
    </button>
  );

  return (
    <div class="context-menu-layer">
      <Backdrop onClose={props.onClose} />
      <div ref={menu} class="context-menu floating" role="menu" tabIndex={-1}>
        <Item onChoose={props.onEdit}>编辑节点</Item>
        <Item onChoose={props.onAddChild}>添加子节点</Item>
        <hr />
        <Item class="danger" onChoose={props.onDelete}>
          删除节点
        </Item>
        <hr />
        <Show when={props.hasChildren}>
          <Item onChoose={props.onToggleCollapse}>{props.isCollapsed ? '展开节点' : '折叠节点'}</Item>
        </Show>
        <Show when={props.hasSlides}>
          <Item onChoose={props.onPlay}>全卡播放</Item>
        </Show>
        <Item onChoose={props.onAIExpand}>AI 扩展节点</Item>
        <Item onChoose={props.onAIEnrich}>AI 补充描述</Item>
        <Item onChoose={props.onAICorrect}>AI 纠错</Item>
        <hr />
        <Item onChoose={props.onRecall}>主动回想</Item>
        <Item onChoose={props.onShowCards}>闪卡与考点</Item>
      </div>
    </div>
  );
}
