import './sidePanel.css';
import ChevronLeft from 'lucide-solid/icons/chevron-left';
import ChevronRight from 'lucide-solid/icons/chevron-right';
import { type Component, createEffect, createMemo, type JSX, Show } from 'solid-js';
import { keepKeys } from '../ui/keepKeys.ts';
import { createSeen } from '../ui/seen.ts';
import { useResizablePanel } from './resizable.ts';

/** What the map keeps free at its edge, and what an open panel takes there beside its own width. */
const EDGE = 12;
const PANEL_MARGINS = 28;

interface SidePanelProps {
  /** The panel's name, also on its folded tab. */
  name: string;
  /** The tooltip of the folded tab: "展开上课面板". */
  tabTitle: string;
  icon: Component<{ size: number }>;
  /** The place of the folded tab among those of its edge, from the top. */
  tabPlace?: number;
  /** Gives the panel its colour. */
  activity: 'lesson' | 'talk' | 'recall' | 'flashcards';
  edge?: 'left' | 'right';
  /** Where the size is kept: "panel_learning_chat". */
  settingKey: `panel_${string}`;
  minW: number;
  minH: number;
  /** Until the user has dragged it. */
  width?: number;
  collapsed: boolean;
  onCollapsedChange: (collapsed: boolean) => void;
  /** How many pixels of its edge the panel takes from the map. */
  onInsetChange?: (inset: number) => void;
  class?: string;
  /** Made when the panel first unfolds, and kept. A `header`, a `ChatList` and a `Composer` share its height. */
  children: JSX.Element;
}

/**
 * A panel beside the map, for everything that is a talk: it folds to a tab at the window's edge, and its user sets its
 * size. The page that holds it has `position: relative`; with the class "dock-busy" it hides the folded tabs.
 */
export function SidePanel(props: SidePanelProps) {
  let panel!: HTMLElement;
  const onRight = props.edge === 'right';
  const side = onRight ? 'on-right' : '';
  const { size, startDrag } = useResizablePanel({
    settingKey: props.settingKey,
    minW: props.minW,
    minH: props.minH,
    widthSign: onRight ? -1 : 1,
    element: () => panel,
  });
  const width = () => size().w ?? props.width ?? 380;
  const height = () => size().h;
  // It also opens by itself, when a lecture is over.
  const isSeen = createSeen(() => !props.collapsed);
  const wasOpened = createMemo<boolean>((opened) => opened || !props.collapsed, false);

  keepKeys(
    () => panel,
    () => !props.collapsed,
  );
  createEffect(() => props.onInsetChange?.(props.collapsed ? EDGE : width() + PANEL_MARGINS));

  return (
    <>
      <Show when={props.collapsed}>
        <button
          type="button"
          class={`side-tab floating ${side}`}
          style={{ '--accent': `var(--${props.activity})`, '--place': props.tabPlace ?? 0 }}
          title={props.tabTitle}
          onClick={() => props.onCollapsedChange(false)}
        >
          <props.icon size={16} />
          {props.name}
        </button>
      </Show>
      <aside
        ref={panel}
        class={`side-panel floating ${side} ${props.class ?? ''}`}
        classList={{ collapsed: props.collapsed, unseen: !isSeen() }}
        style={{
          '--accent': `var(--${props.activity})`,
          width: `${width()}px`,
          height: height() ? `${height()}px` : undefined,
        }}
        aria-label={props.name}
        tabIndex={-1}
      >
        <Show when={wasOpened()}>{props.children}</Show>
        <div
          class="panel-rz panel-rz-side"
          title="拖动调整宽度"
          onPointerDown={(event) => startDrag(event, 'w')}
        />
        <div
          class="panel-rz panel-rz-corner"
          title="拖动调整宽高"
          onPointerDown={(event) => startDrag(event, 'wh')}
        />
        <button
          type="button"
          class="panel-collapse-edge"
          title="收折"
          aria-label="收折"
          onClick={() => props.onCollapsedChange(true)}
        >
          <Show when={onRight} fallback={<ChevronLeft size={14} />}>
            <ChevronRight size={14} />
          </Show>
        </button>
      </aside>
    </>
  );
}
