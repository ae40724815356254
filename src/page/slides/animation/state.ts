/** Which slides have an animation, page-wide: every view of a slide shows the same. */
import { createSignal } from 'solid-js';
import type { SlideAnimationResult } from '../../../shared/records/slideAnimation.ts';
import { cardSlideKey } from '../../canvas/card/state.ts';
import { cleanChannelError } from '../../ui/text.ts';

interface SlideAnimationEntry {
  /** A new one is being made. */
  readonly pending: boolean;
  readonly result: SlideAnimationResult | null;
}

const NO_ENTRY: SlideAnimationEntry = { pending: false, result: null };

const [entries, setEntries] = createSignal<ReadonlyMap<string, SlideAnimationEntry>>(new Map());
/** Slides whose stored animation has been asked for, or replaced since. */
const requestedSlideAnimations = new Set<string>();

export function slideAnimationState(nodeId: number, slideIndex: number): SlideAnimationEntry {
  return entries().get(cardSlideKey(nodeId, slideIndex)) ?? NO_ENTRY;
}

export function isSlideAnimationReady(nodeId: number, slideIndex: number): boolean {
  return isReady(slideAnimationState(nodeId, slideIndex));
}

function isReady({ result }: SlideAnimationEntry): boolean {
  return result?.ready === true && result.html !== '';
}

/** The slides with an animation that can play, and those whose animation is being made. */
export function readySlideAnimationKeys(): string[] {
  return keysOf(isReady);
}

export function pendingSlideAnimationKeys(): string[] {
  return keysOf(({ pending }) => pending);
}

function keysOf(isMeant: (entry: SlideAnimationEntry) => boolean): string[] {
  return Array.from(entries()).flatMap(([key, entry]) => (isMeant(entry) ? key : []));
}

function patchSlideAnimationState(key: string, patch: Partial<SlideAnimationEntry>): void {
  setEntries((known) => new Map(known).set(key, { ...NO_ENTRY, ...known.get(key), ...patch }));
}

export async function fetchSlideAnimation(nodeId: number, slideIndex: number): Promise<void> {
  const key = cardSlideKey(nodeId, slideIndex);
  if (requestedSlideAnimations.has(key)) return;
  requestedSlideAnimations.add(key);
  try {
    const result = await desktopAPI.ai.getSlideAnimation({ nodeId, slideIndex });
    if (result && !slideAnimationState(nodeId, slideIndex).result) patchSlideAnimationState(key, { result });
  } catch {
    // The next view that needs it asks again.
    requestedSlideAnimations.delete(key);
  }
}

/** Has an animation made for a slide, in place of the one that it may have. Null while one is being made already. */
export async function requestSlideAnimation(
  nodeId: number,
  slideIndex: number,
): Promise<SlideAnimationResult | null> {
  const key = cardSlideKey(nodeId, slideIndex);
  if (slideAnimationState(nodeId, slideIndex).pending) return null;
  requestedSlideAnimations.add(key);
  patchSlideAnimationState(key, { pending: true });
  let result: SlideAnimationResult;
  try {
    result = await desktopAPI.ai.generateSlideAnimation({ nodeId, slideIndex });
  } catch (error) {
    const reason = cleanChannelError(error, '这次没做出动画，再点一次「动画演示」重试');
    result = { ready: false, reason };
  }
  patchSlideAnimationState(key, { pending: false, result });
  return result;
}
