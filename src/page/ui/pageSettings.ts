/** Preferences of the whole page, kept in the host's settings. */
import { createSignal } from 'solid-js';
import type { SettingName, Settings } from '../../shared/records/settings.ts';

/** Null for one that was never set. */
export async function readSetting<Name extends SettingName>(name: Name): Promise<Settings[Name] | null> {
  return (await desktopAPI.settings.getSetting(name)) as Settings[Name] | null;
}

export const saveSetting = <Name extends SettingName>(name: Name, value: Settings[Name]): Promise<void> =>
  desktopAPI.settings.setSetting(name, value);

/**
 * A value that is read from the settings once and saved without waiting. What the user has chosen meanwhile wins over
 * the stored value; one that is not accepted leaves the start value.
 */
export function persisted<Name extends SettingName>(
  name: Name,
  initial: Settings[Name],
  accept: (value: unknown) => value is Settings[Name],
) {
  const [value, setValue] = createSignal<Settings[Name]>(initial);
  let chosen = false;
  let reading: Promise<Settings[Name]> | undefined;

  async function read(): Promise<Settings[Name]> {
    try {
      const stored: unknown = await readSetting(name);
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
    save(next: Settings[Name]): void {
      chosen = true;
      setValue(() => next);
      saveSetting(name, next).catch(() => {});
    },
  };
}

const shared = new Map<string, unknown>();

/** The same for a value that several components show at once, as the panels of all open maps do. */
export function sharedSetting<Name extends SettingName>(
  name: Name,
  initial: Settings[Name],
  accept: (value: unknown) => value is Settings[Name],
): ReturnType<typeof persisted<Name>> {
  const known = shared.get(name) as ReturnType<typeof persisted<Name>> | undefined;
  const setting = known ?? persisted(name, initial, accept);
  shared.set(name, setting);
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
