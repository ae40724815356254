/** The size of a side panel, which its user drags and every open map remembers. */
import { createSignal } from 'solid-js';
import type { PanelSize } from '../../shared/records/settings.ts';
import { sharedSetting } from '../ui/pageSettings.ts';

/** Kept free beside a panel at its largest. */
const MARGIN = 32;

interface ResizablePanelOptions {
  settingKey: `panel_${string}`;
  minW: number;
  minH: number;
  /** 1 for a panel that grows to the right, -1 for one that grows to the left. */
  widthSign: 1 | -1;
  element: () => HTMLElement;
}

export function useResizablePanel({ settingKey, minW, minH, widthSign, element }: ResizablePanelOptions) {
  const stored = sharedSetting(settingKey, {}, isPanelSize);
  const [dragged, setDragged] = createSignal<PanelSize>();

  /** What the user chose, as far as the window has room for it. */
  const size = (): PanelSize => {
    const { w, h } = dragged() ?? stored.value();
    return { w: w ? Math.max(w, minW) : undefined, h: h ? Math.max(h, minH) : undefined };
  };

  function startDrag(event: PointerEvent, mode: 'w' | 'wh'): void {
    event.preventDefault();
    event.stopPropagation();
    const handle = event.currentTarget as HTMLElement;
    const panel = element();
    const { offsetWidth, offsetHeight } = panel;

    const resize = (move: PointerEvent) => {
      const room = panel.offsetParent ?? document.documentElement;
      const clamp = (value: number, min: number, space: number) =>
        Math.max(min, Math.min(value, space - MARGIN));
      const w = offsetWidth + (move.clientX - event.clientX) * widthSign;
      const h = offsetHeight + move.clientY - event.clientY;
      setDragged({
        w: clamp(w, minW, room.clientWidth),
        h: mode === 'wh' ? clamp(h, minH, room.clientHeight) : size().h,
      });
    };
    const stop = () => {
      handle.removeEventListener('pointermove', resize);
      const chosen = dragged();
      if (chosen) stored.save(chosen);
      setDragged(undefined);
    };
    // The pointer keeps the handle's cursor and comes back to it from outside the window.
    handle.setPointerCapture(event.pointerId);
    handle.addEventListener('pointermove', resize);
    handle.addEventListener('lostpointercapture', stop, { once: true });
  }

  return { size, startDrag };
}

function isPanelSize(value: unknown): value is PanelSize {
  const { w, h } = (value ?? {}) as PanelSize;
  return [w, h].every((side) => side === undefined || Number.isFinite(side)) && Boolean(w || h);
}
