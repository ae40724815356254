/** A chat list that stays at its end while new messages come, unless the user has scrolled up to read. */
import { createEffect, createSignal, onCleanup, onMount } from 'solid-js';

/** This near its end a list counts as being there. */
const CHAT_EDGE_SLACK_PX = 80;
/** How long a smooth scroll of the page's own takes; the places that it passes say nothing about the user. */
const SMOOTH_SCROLL_GUARD_MS = 700;

/** Whenever `content` changes, there is something new to show. */
export function useChatScroller(list: () => HTMLElement, content: () => unknown) {
  const [atTop, setAtTop] = createSignal(true);
  const [atBottom, setAtBottom] = createSignal(true);
  let follows = true;
  let guardedUntil = 0;
  /** There is something new: where the browser scrolls until it is settled says nothing about the user either. */
  let isUnsettled = false;

  const range = () => list().scrollHeight - list().clientHeight;
  const measure = () => {
    const { scrollTop } = list();
    const isShort = range() <= CHAT_EDGE_SLACK_PX;
    follows = isShort || range() - scrollTop <= CHAT_EDGE_SLACK_PX;
    setAtBottom(follows);
    setAtTop(isShort || scrollTop <= 2);
  };
  const settle = () => {
    isUnsettled = false;
    if (follows) {
      guardedUntil = 0;
      list().scrollTop = range();
    }
    measure();
  };
  const glide = (toEnd: boolean) => {
    follows = toEnd;
    guardedUntil = Date.now() + SMOOTH_SCROLL_GUARD_MS;
    list().scrollTo({ top: toEnd ? range() : 0, behavior: 'smooth' });
    setAtBottom(toEnd);
    setAtTop(!toEnd);
  };
  const onScroll = () => {
    if (!isUnsettled && Date.now() >= guardedUntil) measure();
  };

  createEffect(() => {
    content();
    isUnsettled = true;
    const frame = requestAnimationFrame(settle);
    onCleanup(() => cancelAnimationFrame(frame));
  });
  let measuring: ReturnType<typeof setTimeout> | undefined;
  onMount(() => {
    const element = list();
    element.addEventListener('scroll', onScroll);
    // Pictures get their height when they have come.
    element.addEventListener('load', settle, true);
    const resizes = new ResizeObserver(settle);
    resizes.observe(element);
    onCleanup(() => resizes.disconnect());
  });
  onCleanup(() => clearTimeout(measuring));

  return {
    atTop,
    atBottom,
    toTop: () => glide(false),
    toBottom: () => glide(true),
    /** Brings a message into the middle of the list. */
    toElement(element: Element): void {
      if (!list().contains(element)) return;
      follows = false;
      guardedUntil = Date.now() + SMOOTH_SCROLL_GUARD_MS;
      element.scrollIntoView({ behavior: 'smooth', block: 'center' });
      clearTimeout(measuring);
      measuring = setTimeout(measure, SMOOTH_SCROLL_GUARD_MS);
    },
  };
}

export type ChatScroller = ReturnType<typeof useChatScroller>;
