import ChevronDown from 'lucide-solid/icons/chevron-down';
import Plus from 'lucide-solid/icons/plus';
import X from 'lucide-solid/icons/x';
import { createEffect, createSignal, For, on, Show } from 'solid-js';
import { closeOnBack } from '../ui/backButton.ts';
import { IconButton } from '../ui/IconButton.tsx';
import { MindmapIcon } from '../ui/MindmapIcon.tsx';
import type { PageName } from '../ui/openPage.ts';
import { onOutsidePress } from '../ui/outsidePress.ts';
import { activateWorkspace, activeWorkspace, closeWorkspace, workspaces } from '../workspace/registry.ts';

const UNTITLED = '未命名思维导图';

/** The open maps in the middle of the title bar. */
export function WorkspaceMenu(props: { page: PageName; onNavigate: (page: PageName) => void }) {
  const [open, setOpen] = createSignal(false);
  const close = () => setOpen(false);
  let menu!: HTMLDivElement;

  createEffect(on(() => props.page, close));
  closeOnBack(close, open);
  onOutsidePress(() => [menu], close);

  const choose = (mindmapId: number) => {
    activateWorkspace(mindmapId);
    props.onNavigate('editor');
    close();
  };
  const closeMap = (mindmapId: number) => {
    closeWorkspace(mindmapId);
    if (workspaces().length > 0) return;
    close();
    props.onNavigate('list');
  };
  const openAnother = () => {
    props.onNavigate('list');
    close();
  };

  return (
    <div ref={menu} class="title-bar-ws">
      <button
        type="button"
        class="title-bar-ws-btn"
        classList={{ open: open() }}
        title="打开的工作区"
        aria-expanded={open()}
        onClick={() => setOpen(!open())}
      >
        <MindmapIcon size={15} />
        <span class="title-bar-ws-title">{activeWorkspace()?.title() || UNTITLED}</span>
        <ChevronDown size={14} class="caret" />
      </button>
      <Show when={open()}>
        <div class="title-bar-ws-menu floating">
          <div ref={showActive} class="title-bar-ws-list">
            <For each={workspaces()}>
              {(workspace) => (
                <div class="title-bar-ws-item" classList={{ active: workspace.active() }}>
                  <button
                    type="button"
                    class="title-bar-ws-open"
                    aria-current={workspace.active()}
                    onClick={() => choose(workspace.mindmapId)}
                  >
                    <span class="title-bar-ws-busy" classList={{ spinner: workspace.busy() }} />
                    <span class="title-bar-ws-title">{workspace.title() || UNTITLED}</span>
                  </button>
                  <IconButton label="关闭这个工作区" onClick={() => closeMap(workspace.mindmapId)}>
                    <X size={14} />
                  </IconButton>
                </div>
              )}
            </For>
          </div>
          <button type="button" class="title-bar-ws-more" onClick={openAnother}>
            <Plus size={14} />
            再打开一张思维导图
          </button>
        </div>
      </Show>
    </div>
  );
}

/** Of many open maps the current one may lie below the list's edge. */
function showActive(list: HTMLElement): void {
  requestAnimationFrame(() => list.querySelector('.active')?.scrollIntoView({ block: 'nearest' }));
}
