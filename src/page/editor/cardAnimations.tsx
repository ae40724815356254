/** Animations that are asked for on the map. A card has room for those that play; why there is none stands below it. */
import { type Accessor, createEffect, createSignal, on, Show } from 'solid-js';
import type { CanvasEngine } from '../canvas/engine/CanvasEngine.ts';
import type { CanvasViewStore } from '../canvas/stores.ts';
import { isSlideAnimationReady, requestSlideAnimation } from '../slides/animation/state.ts';
import { ConfirmQuestion } from '../ui/ConfirmInline.tsx';
import { isFinger } from '../ui/finger.ts';
import { CardNote } from './CardNote.tsx';

export function createCardAnimations(
  { canvasState }: CanvasViewStore,
  engine: Accessor<CanvasEngine | undefined>,
) {
  /** Why there is none; without a reason, the question whether one is wanted. */
  const [note, setNote] = createSignal<{ nodeId: string; page: number; reason?: string } | null>(null);
  const clear = () => setNote(null);
  // Whoever goes on with the map has read it.
  createEffect(on(() => canvasState.selectedNodeIds, clear));

  async function make(nodeId: string, page: number): Promise<void> {
    clear();
    const result = await requestSlideAnimation(Number(nodeId), page);
    if (result && !result.ready) setNote({ nodeId, page, reason: result.reason });
  }

  return {
    // A finger may have meant the button beside it, and an animation is paid for.
    animate: async (nodeId: string, page: number) =>
      isFinger() ? void setNote({ nodeId, page }) : make(nodeId, page),
    AnimationNote: () => (
      <Show when={note()} keyed>
        {({ nodeId, page, reason }) => (
          <CardNote engine={engine()!} nodeId={nodeId} class="floating">
            {reason ?? (
              <ConfirmQuestion
                class="btn-small"
                question={
                  isSlideAnimationReady(Number(nodeId), page) ? '重做这一页的动画？' : '给这一页做一段动画？'
                }
                confirm="做动画"
                harmless
                onConfirm={() => void make(nodeId, page)}
                onClose={clear}
              />
            )}
          </CardNote>
        )}
      </Show>
    ),
  };
}
