import { createMemo, on } from 'solid-js';
import type { CanvasScope } from './scope.ts';

/** Tells those who don't see the map which card is selected, and what AI has done. It would give away a recall. */
export function MapStatus({ mm, cv }: Pick<CanvasScope, 'mm' | 'cv'>) {
  const { canvasState } = cv;
  const selected = createMemo(() => {
    const titles = [...canvasState.selectedNodeIds].flatMap(
      (id) => mm.mindmapState.nodes.get(id)?.title ?? [],
    );
    if (titles.length > 1) return `选中了 ${titles.length} 张卡片`;
    return titles.length === 1 ? `选中了《${titles[0]}》` : '';
  });
  // News is told once, together with the card to which it has led.
  const text = createMemo(
    on([selected, () => canvasState.news], ([now, news], before) =>
      news === before?.[1] ? now : [news, now].filter(Boolean).join('。'),
    ),
  );
  return (
    <p class="map-status only-heard" role="status">
      {canvasState.recallHidden === null ? text() : ''}
    </p>
  );
}
