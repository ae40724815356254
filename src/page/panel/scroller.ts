/**
 * A chat list that stays with what comes, unless the user has scrolled up to read: at its end, or at the beginning of a
 * message that is taller than the list.
 */
import { createEffect, createSignal, onCleanup, onMount } from 'solid-js';

/** This near its end a list counts as being there. */
const CHAT_EDGE_SLACK_PX = 80;
/** How long a smooth scroll of the page's own takes; the places that it passes say nothing about the user. */
const SMOOTH_SCROLL_GUARD_MS = 700;
/** Kept free above a message at the top of the list. */
const TOP_GAP = 8;

/** Whenever `content` changes, there is something new to show. */
export function useChatScroller(list: () => HTMLElement, content: () => unknown) {
  const [atTop, setAtTop] = createSignal(true);
  const [atBottom, setAtBottom] = createSignal(true);
  let follows = true;
  /** Where the list has gone by itself, and to the beginning of which message. */
  let placed: { top: number; beginning?: Element } = { top: Number.NaN };
  /** The last message that was shown. */
  let shown: Element | undefined;
  /** Something has come while the list was out of sight. */
  let hasMissed = false;
  let guardedUntil = 0;
  /** There is something new: where the browser scrolls until it is settled says nothing about the user either. */
  let isUnsettled = false;

  const range = () => list().scrollHeight - list().clientHeight;
  /** A list that has lost something at its end can't stay quite where it was. */
  const isUntouched = () => Math.abs(list().scrollTop - Math.min(placed.top, range())) < 2;
  const measure = () => {
    const { scrollTop } = list();
    const isShort = range() <= CHAT_EDGE_SLACK_PX;
    const isAtEnd = isShort || range() - scrollTop <= CHAT_EDGE_SLACK_PX;
    if (!isUntouched()) follows = isAtEnd;
    setAtBottom(isAtEnd);
    setAtTop(isShort || scrollTop <= 2);
  };
  const settle = () => {
    isUnsettled = false;
    if (getComputedStyle(list()).visibility === 'hidden') {
      hasMissed = true;
      return;
    }
    if (follows) {
      const newest = [...list().querySelectorAll('.bubble.teacher:not(.waiting)')].at(-1);
      const isReading = isUntouched() && placed.beginning !== undefined;
      // Whoever reads a long message is not torn away from it by the next one.
      if (isReading && !hasMissed) showFrom(placed.beginning);
      else showFrom(newest !== shown || isUntouched() ? newest : undefined);
      shown = newest;
    }
    hasMissed = false;
    measure();
  };
  /** The whole end of the list, if it begins with this message or has room for it; else the beginning of the message. */
  const showFrom = (message?: Element) => {
    const top = message
      ? message.getBoundingClientRect().top - list().getBoundingClientRect().top + list().scrollTop - TOP_GAP
      : range();
    const isLong = top < range();
    guardedUntil = 0;
    list().scrollTop = isLong ? top : range();
    placed = { top: list().scrollTop, ...(isLong && { beginning: message }) };
  };
  const glide = (toEnd: boolean) => {
    follows = toEnd;
    placed = { top: Number.NaN };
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
    /** Shows what comes next, wherever the user is reading. */
    follow(): void {
      follows = true;
      placed = { top: Number.NaN };
    },
    /** Brings a message into the middle of the list. */
    toElement(element: Element): void {
      if (!list().contains(element)) return;
      follows = false;
      placed = { top: Number.NaN };
      guardedUntil = Date.now() + SMOOTH_SCROLL_GUARD_MS;
      element.scrollIntoView({ behavior: 'smooth', block: 'center' });
      clearTimeout(measuring);
      measuring = setTimeout(measure, SMOOTH_SCROLL_GUARD_MS);
    },
  };
}

export type ChatScroller = ReturnType<typeof useChatScroller>;
