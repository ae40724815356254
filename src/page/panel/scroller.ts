/**
 * A chat list that stays with what comes, unless the user has scrolled up to read: at its end, or at the beginning of a
 * message that is taller than the list.
 */
import { createEffect, createSignal, onCleanup, onMount } from 'solid-js';

/** This near its end a list counts as being there. */
const CHAT_EDGE_SLACK_PX = 80;
/** Below its last words a message has only its buttons. */
const LAST_BUTTONS_PX = 50;
/** How long a smooth scroll of the page's own takes; the places that it passes say nothing about the user. */
const SMOOTH_SCROLL_GUARD_MS = 700;
/** Kept free above a message at the top of the list. */
const TOP_GAP = 8;

/** Whenever `content` changes, there is something new to show. */
export function useChatScroller(list: () => HTMLElement, content: () => unknown) {
  const [atTop, setAtTop] = createSignal(true);
  const [atBottom, setAtBottom] = createSignal(true);
  let follows = true;
  /** Where the list has gone by itself, to show which message; whether only its beginning has room. */
  let placed: { top: number; message?: Element; isLong?: boolean } = { top: Number.NaN };
  /** The last message that was shown. */
  let shown: Element | undefined;
  /** What the user has said and waits for an answer to. */
  let asked: Element | null = null;
  /** He has something to look at before he sees what comes. */
  let isHeld = false;
  /** The panel was folded meanwhile. */
  let wasAway = false;
  let guardedUntil = 0;
  /** There is something new: where the browser scrolls until it is settled says nothing about the user either. */
  let isUnsettled = false;

  /** Whoever waits for an answer sees the end of the list, whatever else comes meanwhile. */
  const newest = () => {
    const last = [...list().querySelectorAll('.bubble.teacher')].at(-1);
    return last?.matches('.waiting') ? undefined : last;
  };
  const range = () => list().scrollHeight - list().clientHeight;
  const topOf = (message: Element) =>
    message.getBoundingClientRect().top - list().getBoundingClientRect().top + list().scrollTop - TOP_GAP;
  /** The list moves by itself, too, when something above has grown, or is gone at its end. */
  const isUntouched = () =>
    [placed.top, placed.message?.isConnected ? topOf(placed.message) : Number.NaN].some(
      (top) => Math.abs(list().scrollTop - Math.min(top, range())) < 2,
    );
  const measure = () => {
    const { scrollTop } = list();
    const isShort = range() <= CHAT_EDGE_SLACK_PX;
    const isAtEnd = isShort || range() - scrollTop <= CHAT_EDGE_SLACK_PX;
    if (!isUntouched()) {
      follows = isAtEnd;
      if (isAtEnd) shown = newest();
    }
    setAtBottom(range() - scrollTop <= LAST_BUTTONS_PX);
    setAtTop(isShort || scrollTop <= 2);
  };
  const settle = () => {
    isUnsettled = false;
    if (list().closest('.collapsed')) {
      wasAway = true;
      return;
    }
    const question = list().querySelector('.bubble.learner:has(+ .waiting)');
    const hasSpoken = question !== null && question !== asked;
    asked = question;
    // Wherever he was reading, he sees his words.
    if (isHeld) placed = { top: list().scrollTop };
    else if (hasSpoken) {
      follows = true;
      showFrom();
    } else if (follows) {
      const kept = isUntouched() ? placed.message : undefined;
      // Whoever reads a long message is not torn away from it by the next one.
      if (kept && placed.isLong && !wasAway) showFrom(kept);
      else {
        showFrom(newest() === shown ? kept : newest());
        shown = newest();
      }
    }
    wasAway = false;
    measure();
  };
  /** Shows the end of the list; of a message that has no room there, the beginning. */
  const showFrom = (message?: Element) => {
    const top = message ? topOf(message) : range();
    const isLong = top < range();
    guardedUntil = 0;
    list().scrollTop = isLong ? top : range();
    placed = { top: list().scrollTop, message, isLong };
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
  const onTouch = () => {
    if (isHeld) isHeld = follows = false;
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
    for (const type of ['pointerdown', 'wheel']) element.addEventListener(type, onTouch, { passive: true });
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
    /** Whatever comes, the list stays where it is, until `release` shows the newest message; for good, if it is touched. */
    hold(): void {
      isHeld = true;
    },
    release(): void {
      if (!isHeld) return;
      isHeld = false;
      follows = true;
      placed = { top: Number.NaN };
      settle();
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
