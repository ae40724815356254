/** Preferences of the whole page, kept in the host's settings. */
import { createSignal } from 'solid-js';

/**
 * A value that is read from the settings once and saved without waiting. What the user has chosen meanwhile wins over
 * the stored value; one that is not accepted leaves the start value.
 */
export function persisted<T>(key: string, initial: T, accept: (value: unknown) => value is T) {
  const [value, setValue] = createSignal<T>(initial);
  let chosen = false;
  let reading: Promise<T> | undefined;

  async function read(): Promise<T> {
    try {
      const stored = await desktopAPI.settings.getSetting(key);
      if (!chosen && accept(stored)) setValue(() => stored);
    } catch {
      // The value that is shown stays.
    }
    return value();
  }

  return {
    value,
    load: () => {
      reading ??= read();
      return reading;
    },
    save(next: T): void {
      chosen = true;
      setValue(() => next);
      desktopAPI.settings.setSetting(key, next).catch(() => {});
    },
  };
}

const shared = new Map<string, unknown>();

/** The same for a value that several components show at once, as the panels of all open maps do. */
export function sharedSetting<T>(
  key: string,
  initial: T,
  accept: (value: unknown) => value is T,
): ReturnType<typeof persisted<T>> {
  const setting = (shared.get(key) as ReturnType<typeof persisted<T>>) ?? persisted(key, initial, accept);
  shared.set(key, setting);
  void setting.load();
  return setting;
}

/** Any stored text counts; styles treat all but "dark" as light. */
const theme = persisted(
  'theme',
  'light',
  (value): value is string => typeof value === 'string' && value !== '',
);
const [showNotification, setShowNotification] = createSignal(false);

export const uiStore = {
  get theme(): string {
    return theme.value();
  },
  /** The task center is open. */
  get showNotification(): boolean {
    return showNotification();
  },
};

function showTheme(): void {
  document.documentElement.setAttribute('data-theme', theme.value());
  // The next start shows it before the first paint.
  localStorage.setItem('theme', theme.value());
}
void theme.load().then(showTheme);

export function toggleTheme(): void {
  theme.save(theme.value() === 'dark' ? 'light' : 'dark');
  showTheme();
}

export function openTaskCenter(): void {
  setShowNotification(true);
}

export function toggleTaskCenter(): void {
  setShowNotification((shown) => !shown);
}
