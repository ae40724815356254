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
  const [missing, setMissing] = createSignal<{ nodeId: string; reason: string } | null>(null);
  /** A finger may have meant the button beside it, and an animation is paid for. */
  const [asked, setAsked] = createSignal<{ nodeId: string; page: number } | null>(null);
  const clear = () => {
    setMissing(null);
    setAsked(null);
  };
  // Whoever goes on with the map has read it.
  createEffect(on(() => canvasState.selectedNodeIds, clear));

  async function make(nodeId: string, page: number): Promise<void> {
    clear();
    const result = await requestSlideAnimation(Number(nodeId), page);
    if (result && !result.ready) setMissing({ nodeId, reason: result.reason });
  }

  const isReady = ({ nodeId, page }: { nodeId: string; page: number }) =>
    isSlideAnimationReady(Number(nodeId), page);

  return {
    animate: async (nodeId: string, page: number) =>
      isFinger() ? void setAsked({ nodeId, page }) : make(nodeId, page),
    AnimationNote: () => (
      <>
        <Show when={missing()}>
          {(its) => (
            <CardNote engine={engine()!} nodeId={its().nodeId} class="floating">
              {its().reason}
            </CardNote>
          )}
        </Show>
        <Show when={asked()}>
          {(its) => (
            <CardNote engine={engine()!} nodeId={its().nodeId} class="floating">
              <ConfirmQuestion
                class="btn-small"
                question={isReady(its()) ? '重做这一页的动画？' : '给这一页做一段动画？'}
                confirm="做动画"
                harmless
                onConfirm={() => make(its().nodeId, its().page)}
                onCancel={clear}
              />
            </CardNote>
          )}
        </Show>
      </>
    ),
  };
}
