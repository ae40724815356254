import { isFinger } from '../ui/finger.ts';

/** Where the only card of a new map stands: whoever has deleted the root doesn't know yet that all can come back. */
export function EmptyMapHint() {
  const gesture = isFinger() ? '点「撤销」' : '按 Ctrl+Z ';
  return <p class="card-note empty-map-hint">图上的卡片都删掉了，{gesture}就能全部找回来</p>;
}
