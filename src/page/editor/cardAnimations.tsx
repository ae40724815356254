/** Animations that are asked for on the map. A card has room for those that play; why there is none stands below it. */
import { type Accessor, createEffect, createSignal, on, Show } from 'solid-js';
import type { CanvasEngine } from '../canvas/engine/CanvasEngine.ts';
import type { CanvasViewStore } from '../canvas/stores.ts';
import { requestSlideAnimation } from '../slides/animation/state.ts';
import { CardNote } from './CardNote.tsx';

export function createCardAnimations(
  { canvasState }: CanvasViewStore,
  engine: Accessor<CanvasEngine | undefined>,
) {
  const [missing, setMissing] = createSignal<{ nodeId: string; reason: string } | null>(null);
  // Whoever goes on with the map has read it.
  createEffect(
    on(
      () => canvasState.selectedNodeIds,
      () => setMissing(null),
    ),
  );

  return {
    async animate(nodeId: string, page: number): Promise<void> {
      setMissing(null);
      const result = await requestSlideAnimation(Number(nodeId), page);
      if (result && !result.ready) setMissing({ nodeId, reason: result.reason });
    },
    MissingAnimation: () => (
      <Show when={missing()}>
        {(its) => (
          <CardNote engine={engine()!} nodeId={its().nodeId} class="floating">
            {its().reason}
          </CardNote>
        )}
      </Show>
    ),
  };
}
