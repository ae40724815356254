import { onCleanup, onMount } from 'solid-js';
import type { CanvasEngine } from '../canvas/engine/CanvasEngine.ts';
import { toScreenPoint } from '../canvas/geometry.ts';
import { isFinger } from '../ui/finger.ts';

/** Below the only card of a new map: nothing else tells where its menu is, and the AI with it. */
export function FirstCardHint(props: { engine: CanvasEngine }) {
  let hint!: HTMLParagraphElement;
  const gesture = isFinger() ? '长按卡片' : '右键点卡片';

  function follow(): void {
    const { scene, scope } = props.engine;
    const [card] = scene.cards.values();
    hint.hidden = !card;
    if (!card) return;
    const { x, y, w, h } = card.box;
    const below = toScreenPoint(x + w / 2, y + h, scope.cv.canvasState);
    hint.style.translate = `calc(${below.x}px - 50%) ${below.y}px`;
  }
  onMount(() => onCleanup(props.engine.onFrame(follow)));

  return (
    <p ref={hint} class="first-card-hint" hidden>
      {gesture}，可以添加子节点、让 AI 扩展
    </p>
  );
}
