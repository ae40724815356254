import './titleBar.css';
import Activity from 'lucide-solid/icons/activity';
import Brain from 'lucide-solid/icons/brain';
import Goal from 'lucide-solid/icons/goal';
import Layers from 'lucide-solid/icons/layers';
import LayoutList from 'lucide-solid/icons/layout-list';
import LibraryBig from 'lucide-solid/icons/library-big';
import Menu from 'lucide-solid/icons/menu';
import MonitorSmartphone from 'lucide-solid/icons/monitor-smartphone';
import Moon from 'lucide-solid/icons/moon';
import Settings from 'lucide-solid/icons/settings';
import Sun from 'lucide-solid/icons/sun';
import X from 'lucide-solid/icons/x';
import { createEffect, createSignal, type JSX, on, onCleanup, onMount, Show } from 'solid-js';
import { closeOnBack } from '../ui/backButton.ts';
import { IconButton } from '../ui/IconButton.tsx';
import type { PageName } from '../ui/openPage.ts';
import { onOutsidePress } from '../ui/outsidePress.ts';
import { toggleTaskCenter, toggleTheme, uiStore } from '../ui/pageSettings.ts';
import { workspaces } from '../workspace/registry.ts';
import { LanAccessPanel, type LanAddresses, readLanAddresses } from './LanAccessPanel.tsx';
import { Logo } from './Logo.tsx';
import { IS_WEB, IS_WINDOWS } from './platform.ts';
import { WindowControls } from './WindowControls.tsx';
import { WorkspaceMenu } from './WorkspaceMenu.tsx';

interface TitleBarProps {
  page: PageName;
  onNavigate: (page: PageName) => void;
  dueCards: number;
  /** Knowledge points to recall. */
  duePoints: number;
  taskRunning: boolean;
}

/** The bar above every page. In a narrow window its buttons become a list under one menu button. */
export function TitleBar(props: TitleBarProps) {
  const [menuOpen, setMenuOpen] = createSignal(false);
  const [lanAddresses, setLanAddresses] = createSignal<LanAddresses | null>(null);
  const closeMenu = () => setMenuOpen(false);
  let menuButton!: HTMLButtonElement;
  let actions!: HTMLElement;

  createEffect(on(() => props.page, closeMenu));
  closeOnBack(closeMenu, menuOpen);
  closeOnBack(() => setLanAddresses(null), lanAddresses);
  onOutsidePress(() => [menuButton, actions], closeMenu);

  const toggleLanPanel = async () => setLanAddresses(lanAddresses() ? null : await readLanAddresses());
  const openTaskCenter = () => {
    toggleTaskCenter();
    closeMenu();
  };
  const isFullScreen = createFullScreen();
  const pageButton = (page: PageName, label: string, icon: JSX.Element, name?: () => string) => (
    <ActionButton
      label={label}
      name={name?.()}
      pressed={props.page === page}
      onClick={() => props.onNavigate(page)}
    >
      {icon}
    </ActionButton>
  );

  return (
    <header class="title-bar" on:mousedown={leaveFocus}>
      <div class="title-bar-left">
        <Logo />
        <span class="title-bar-name">Quorvantile</span>
      </div>
      <Show when={workspaces().length > 0}>
        <WorkspaceMenu page={props.page} onNavigate={props.onNavigate} />
      </Show>
      <div class="title-bar-right">
        <button
          ref={menuButton}
          type="button"
          class="icon-btn title-bar-menu"
          classList={{ 'task-running': props.taskRunning && !menuOpen() }}
          title={menuOpen() ? '收起菜单' : '展开菜单'}
          aria-label={menuOpen() ? '收起菜单' : '展开菜单'}
          aria-expanded={menuOpen()}
          onClick={() => setMenuOpen(!menuOpen())}
        >
          <Show when={menuOpen()} fallback={<Menu size={18} />}>
            <X size={18} />
          </Show>
          <Show when={props.taskRunning && !menuOpen()}>
            <span class="task-spinner" />
          </Show>
        </button>
        <nav ref={actions} class="title-bar-actions" classList={{ open: menuOpen() }}>
          {pageButton('list', '思维导图列表', <LayoutList size={17} />)}
          {pageButton('knowledge-base', '知识库', <LibraryBig size={17} />)}
          {pageButton(
            'review',
            '复习',
            [<Brain size={17} />, <DueBadge due={props.dueCards + props.duePoints} />],
            () =>
              [
                '复习',
                props.dueCards > 0 && `${props.dueCards} 张闪卡到期`,
                props.duePoints > 0 && `${props.duePoints} 个知识点到期`,
              ]
                .filter(Boolean)
                .join('，'),
          )}
          {pageButton('flashcards', '闪卡管理', <Layers size={17} />)}
          {pageButton('goals', '目标', <Goal size={17} />)}
          <span class="title-bar-divider" />
          <ActionButton
            label="任务中心"
            class={props.taskRunning ? 'task-running' : ''}
            onClick={openTaskCenter}
          >
            <Activity size={17} />
            <Show when={props.taskRunning}>
              <span class="task-spinner" />
            </Show>
          </ActionButton>
          <ActionButton label="切换主题" onClick={toggleTheme}>
            <Show when={uiStore.theme === 'dark'} fallback={<Moon size={17} />}>
              <Sun size={17} />
            </Show>
          </ActionButton>
          <div class="web-access">
            <ActionButton label="局域网访问" pressed={lanAddresses() !== null} onClick={toggleLanPanel}>
              <MonitorSmartphone size={17} />
            </ActionButton>
            <Show when={lanAddresses()}>{(addresses) => <LanAccessPanel addresses={addresses()} />}</Show>
          </div>
          {pageButton('settings', '设置', <Settings size={17} />)}
        </nav>
        <Show when={IS_WINDOWS && !IS_WEB && isFullScreen()}>
          <WindowControls />
        </Show>
      </div>
    </header>
  );
}

/** A button here that kept the focus would take the space bar, which opens a card's slides. */
function leaveFocus(event: MouseEvent): void {
  if ((event.target as Element).closest('button')) event.preventDefault();
}

interface ActionButtonProps {
  /** A tooltip in the bar, a visible text in the list. */
  label: string;
  name?: string;
  pressed?: boolean;
  class?: string;
  onClick: () => void;
  children: JSX.Element;
}

function ActionButton(props: ActionButtonProps) {
  return (
    <IconButton
      class={`title-bar-action ${props.class ?? ''}`}
      label={props.label}
      name={props.name}
      pressed={props.pressed}
      onClick={props.onClick}
    >
      {props.children}
      <span class="title-bar-label">{props.label}</span>
    </IconButton>
  );
}

function DueBadge(props: { due: number }) {
  return (
    <Show when={props.due > 0}>
      <span class="review-badge">{props.due > 99 ? '99+' : props.due}</span>
    </Show>
  );
}

/** Full screen takes the window's frame away, and the system's buttons with it. */
function createFullScreen(): () => boolean {
  const [isFullScreen, setFullScreen] = createSignal(false);
  onMount(() => {
    onCleanup(desktopAPI.onFullScreenChanged(setFullScreen));
    desktopAPI.window.isFullScreen().then(setFullScreen, () => {});
  });
  return isFullScreen;
}
