import Copy from 'lucide-solid/icons/copy';
import Minus from 'lucide-solid/icons/minus';
import Square from 'lucide-solid/icons/square';
import X from 'lucide-solid/icons/x';
import { createSignal, onMount, Show } from 'solid-js';

/** Minimize, maximize or restore, and close, where no frame of the system has such buttons. */
export function WindowControls() {
  const [maximized, setMaximized] = createSignal(false);

  onMount(async () => setMaximized(await desktopAPI.window.isMaximized()));

  const toggleMaximized = async () => {
    const next = !maximized();
    await (next ? desktopAPI.window.maximize() : desktopAPI.window.unmaximize());
    setMaximized(next);
  };

  return (
    <div class="window-controls">
      <button type="button" title="最小化" onClick={() => desktopAPI.window.minimize()}>
        <Minus size={14} />
      </button>
      <button type="button" title={maximized() ? '还原' : '最大化'} onClick={toggleMaximized}>
        <Show when={maximized()} fallback={<Square size={12} />}>
          <Copy size={13} class="restore-icon" />
        </Show>
      </button>
      <button type="button" class="window-close" title="关闭" onClick={() => desktopAPI.window.close()}>
        <X size={15} />
      </button>
    </div>
  );
}
