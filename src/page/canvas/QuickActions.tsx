import { type JSX, Show } from 'solid-js';
import type { CanvasScope } from './scope.ts';

interface QuickActionsProps {
  history: CanvasScope['undo'];
  autoCollapse: boolean;
  recapBusy: boolean;
  onFoldAll: () => void;
  onUnfoldAll: () => void;
  onToggleAutoCollapse: () => void;
  onToggleSearch: () => void;
  onLocateRoot: () => void;
  /** Without it there is no such button. */
  onRecap?: () => void;
}

/** The column of buttons at the edge of the canvas, narrow enough for the margin that the camera leaves free. */
export function QuickActions(props: QuickActionsProps) {
  return (
    <div class="quick-actions floating">
      <Action title="撤销" forFingers disabled={!props.history.canUndo()} onClick={props.history.undo}>
        <path d="M8 4 4 8l4 4M4 8h10.5a5.5 5.5 0 0 1 0 11H8" />
      </Action>
      <Action title="重做" forFingers disabled={!props.history.canRedo()} onClick={props.history.redo}>
        <path d="m16 4 4 4-4 4M20 8H9.5a5.5 5.5 0 0 0 0 11H16" />
      </Action>
      <Action title="全部折叠" onClick={props.onFoldAll}>
        <path d="M5 7h14M5 12h14M5 17h14" />
      </Action>
      <Action title="全部展开" onClick={props.onUnfoldAll}>
        <path d="M5 7h14M5 12h14M5 17h14M12 3v18" />
      </Action>
      <Action title="自动收展" pressed={props.autoCollapse} onClick={props.onToggleAutoCollapse}>
        <rect x="1" y="6" width="22" height="12" rx="6" />
        <circle class="switch-knob" cx={props.autoCollapse ? 17.5 : 6.5} cy="12" r="3" />
      </Action>
      <Action title="搜索节点" onClick={props.onToggleSearch}>
        <path d="m20 20-4.2-4.2" />
        <circle cx="11" cy="11" r="6.5" />
      </Action>
      <Action title="定位到根节点" onClick={props.onLocateRoot}>
        <path d="M12 3v4M12 17v4M3 12h4M17 12h4" />
        <circle cx="12" cy="12" r="3" />
      </Action>
      <Show when={props.onRecap}>
        {(onRecap) => (
          <Action
            title={props.recapBusy ? '复盘进行中' : '复盘整理'}
            busy={props.recapBusy}
            onClick={onRecap()}
          >
            <path d="M9 12h3M12 6v12M12 6h3M12 18h3" />
            <rect x="3" y="9.5" width="6" height="5" rx="1" />
            <rect x="15" y="3.5" width="6" height="5" rx="1" />
            <rect x="15" y="15.5" width="6" height="5" rx="1" />
          </Action>
        )}
      </Show>
    </div>
  );
}

interface ActionProps {
  title: string;
  onClick: () => void;
  pressed?: boolean;
  busy?: boolean;
  disabled?: boolean;
  /** Whoever has a keyboard has a key for it. */
  forFingers?: boolean;
  children: JSX.Element;
}

function Action(props: ActionProps) {
  return (
    <button
      type="button"
      class="icon-btn quick-action-btn"
      classList={{ on: props.pressed, busy: props.busy, 'for-fingers': props.forFingers }}
      title={props.title}
      aria-label={props.title}
      aria-pressed={props.pressed}
      disabled={props.disabled}
      // The canvas keeps its keys: Space must not press the button that was clicked last.
      onMouseDown={(event) => event.preventDefault()}
      onClick={() => props.onClick()}
    >
      <svg viewBox="0 0 24 24" aria-hidden="true">
        {props.children}
      </svg>
    </button>
  );
}
