import { type JSX, onCleanup, onMount } from 'solid-js';
import type { CanvasEngine } from '../canvas/engine/CanvasEngine.ts';
import { toScreenPoint } from '../canvas/geometry.ts';

/** Above and below the line, as the style sheet has it. */
const MARGIN = 14;

export interface CardNoteProps {
  engine: CanvasEngine;
  nodeId: string;
}

/** A line below a card, which it follows over the map; where the screen ends sooner, it lies over the card. */
export function CardNote(props: CardNoteProps & { class?: string; children: JSX.Element }) {
  let note!: HTMLParagraphElement;

  function follow(): void {
    const { canvas, scene, scope } = props.engine;
    const card = scene.cards.get(props.nodeId);
    note.hidden = !card;
    if (!card) return;
    const { x, y, w, h } = card.box;
    const view = scope.cv.canvasState;
    const below = toScreenPoint(x + w / 2, y + h, view);
    const floor = `calc(${canvas.clientHeight - 2 * MARGIN}px - 100%)`;
    const top = `max(${toScreenPoint(x, y, view).y}px, min(${below.y}px, ${floor}))`;
    note.style.translate = `calc(${below.x}px - 50%) ${top}`;
  }
  onMount(() => onCleanup(props.engine.onFrame(follow)));

  return (
    <p ref={note} class={`card-note ${props.class ?? ''}`} hidden>
      {props.children}
    </p>
  );
}
