import { type JSX, onCleanup, onMount } from 'solid-js';
import type { CanvasEngine } from '../canvas/engine/CanvasEngine.ts';
import { toScreenPoint } from '../canvas/geometry.ts';

export interface CardNoteProps {
  engine: CanvasEngine;
  nodeId: string;
}

/** A line below a card, which it follows over the map. */
export function CardNote(props: CardNoteProps & { class?: string; children: JSX.Element }) {
  let note!: HTMLParagraphElement;

  function follow(): void {
    const { scene, scope } = props.engine;
    const card = scene.cards.get(props.nodeId);
    note.hidden = !card;
    if (!card) return;
    const { x, y, w, h } = card.box;
    const below = toScreenPoint(x + w / 2, y + h, scope.cv.canvasState);
    note.style.translate = `calc(${below.x}px - 50%) ${below.y}px`;
  }
  onMount(() => onCleanup(props.engine.onFrame(follow)));

  return (
    <p ref={note} class={`card-note ${props.class ?? ''}`} hidden>
      {props.children}
    </p>
  );
}
