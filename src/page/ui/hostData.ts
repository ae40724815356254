/**
 * What a screen shows of the host's data:
 *
 *   const lessons = createHostData('lessons', (courseId) => desktopAPI.learning.listLessons(courseId), {
 *     of: () => props.courseId,
 *     on: [desktopAPI.onScheduleChanged],
 *   });
 *
 *   <Show when={lessons()} fallback={lessons.loading && '加载中…'}>{(shown) => <For each={shown()}>…</For>}</Show>
 *   <ErrorLine text={lessons.error} />
 *
 * It loads at once, again whenever `of` or an event says so, and after a break of the connection. The newest question
 * wins, whichever answer comes last. What is shown stays while its next version is on the way, and also when that fails.
 * Changes are made with `createActions`, and `await lessons.reload()` brings them in.
 */
import { createMemo, createResource, onCleanup } from 'solid-js';
import { onEventsResumed } from '../../bridge/webBridge.ts';
import { keepSame } from './keepSame.ts';
import { cleanChannelError } from './text.ts';

export interface HostData<T> {
  /** Undefined until the host has answered. */
  (): T | undefined;
  /** Nothing to show yet, and no failure either. */
  readonly loading: boolean;
  /** Why the last load failed, or empty. */
  readonly error: string;
  /** Ends when the answer is there; it never throws. */
  reload: () => Promise<void>;
  /** Changes what is shown, when the host's answer to an action tells it already. */
  change: (update: (value: T) => T) => void;
}

interface HostDataOptions<Of> {
  /** What the data belongs to. Another one starts empty; null, undefined and false load nothing. */
  of?: () => Of | null | undefined | false;
  /** Shows the last one's data until the next one's is there, for a screen that names what it shows. */
  keepsLast?: boolean;
  /** Each is handed the reload: `desktopAPI.onReviewChanged`, or a function that subscribes and picks among the events. */
  on?: ((reload: () => void) => () => void)[];
  /** Puts a failure into words. */
  say?: (reason: string) => string;
}

interface Answer<T, Of> {
  of: Of;
  value: T | undefined;
  error: string;
}

/** `what` names the data in the console's line about a failure. */
export function createHostData<T, Of = true>(
  what: string,
  load: (of: Of) => Promise<T>,
  {
    of = () => true as Of,
    keepsLast = false,
    on = [],
    say = (reason) => reason || '没有读到，再试一次',
  }: HostDataOptions<Of> = {},
): HostData<T> {
  const wanted = createMemo(of);
  const [answer, { refetch, mutate }] = createResource(
    wanted,
    async (asked: Of, { value: last }): Promise<Answer<T, Of>> => {
      const before = keepsLast || last?.of === asked ? last?.value : undefined;
      try {
        return { of: asked, value: keepSame(before, await load(asked)), error: '' };
      } catch (cause) {
        console.error(`Failed to load ${what}:`, cause);
        return { of: asked, value: before, error: say(cleanChannelError(cause)) };
      }
    },
  );
  const shown = () => (keepsLast || answer()?.of === wanted() ? answer() : undefined);
  const data = createMemo(() => shown()?.value);

  const reload = async () => {
    await refetch();
  };
  for (const subscribe of [...on, onEventsResumed]) onCleanup(subscribe(() => void reload()));

  return Object.defineProperties(() => data(), {
    loading: { get: () => answer.loading && !shown() },
    error: { get: () => shown()?.error ?? '' },
    reload: { value: reload },
    change: {
      value: (update: (value: T) => T) =>
        mutate((last) => (last?.value === undefined ? last : { ...last, value: update(last.value) })),
    },
  }) as HostData<T>;
}
