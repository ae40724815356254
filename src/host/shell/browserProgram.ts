/** The browser that shows the window: which program, and how it is started. */
import {
  accessSync,
  constants,
  mkdirSync,
  readFileSync,
  readlinkSync,
  realpathSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { homedir, hostname } from 'node:os';
import { delimiter, join } from 'node:path';

const LINUX_COMMANDS = [
  'google-chrome-stable',
  'google-chrome',
  'microsoft-edge-stable',
  'microsoft-edge',
  'brave-browser',
  'chromium',
  'chromium-browser',
];
const MAC_APPS = ['Google Chrome', 'Microsoft Edge', 'Brave Browser', 'Chromium'];
const WINDOWS_PROGRAMS = [
  'Google\\Chrome\\Application\\chrome.exe',
  'Microsoft\\Edge\\Application\\msedge.exe',
  'BraveSoftware\\Brave-Browser\\Application\\brave.exe',
  'Chromium\\Application\\chrome.exe',
];

/** The path of a Chromium-family browser, or null. */
export function findBrowser(): string | null {
  return candidates().find(isExecutable) ?? null;
}

function candidates(): string[] {
  const { QUORVANTILE_BROWSER, PATH = '', LOCALAPPDATA, ProgramFiles } = process.env;
  if (QUORVANTILE_BROWSER) return [QUORVANTILE_BROWSER];
  if (process.platform === 'darwin') {
    const folders = ['/Applications', join(homedir(), 'Applications')];
    return MAC_APPS.flatMap((app) =>
      folders.map((folder) => join(folder, `${app}.app/Contents/MacOS/${app}`)),
    );
  }
  if (process.platform === 'win32') {
    const folders = [ProgramFiles, process.env['ProgramFiles(x86)'], LOCALAPPDATA].filter((folder) => folder);
    return WINDOWS_PROGRAMS.flatMap((program) => folders.map((folder) => join(folder!, program)));
  }
  const folders = PATH.split(delimiter).filter((folder) => folder);
  return LINUX_COMMANDS.flatMap((command) => folders.map((folder) => join(folder, command)));
}

function isExecutable(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

export function hasDisplay(): boolean {
  return process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);
}

/** Features of a browser that have no place in an application's window, or would stand between it and the host. */
const DISABLED_FEATURES = [
  'Translate',
  'MediaRouter',
  'HttpsUpgrades',
  'HttpsFirstBalancedMode',
  'HttpsFirstBalancedModeAutoEnable',
  'LocalNetworkAccessChecks',
];

/** As the browser keeps them in its profile. */
const PREFERENCES = {
  credentials_enable_service: false,
  profile: { password_manager_enabled: false },
  autofill: { profile_enabled: false, credit_card_enabled: false },
  // The user says where a file goes, and so knows where it is; no bubble of the browser has to tell.
  download: { prompt_for_download: true },
  download_bubble: { partial_view_enabled: false },
};

export function browserArguments(profile: string, startPage: string): string[] {
  return [
    `--app=${startPage}`,
    `--user-data-dir=${profile}`,
    '--window-size=1400,900',
    '--class=Quorvantile',
    // The narration of an answer begins when the answer comes, not at a click.
    '--autoplay-policy=no-user-gesture-required',
    '--no-first-run',
    '--no-default-browser-check',
    '--hide-crash-restore-bubble',
    '--disable-search-engine-choice-screen',
    '--disable-default-apps',
    '--disable-extensions',
    '--disable-component-update',
    '--disable-background-networking',
    '--disable-sync',
    '--disable-breakpad',
    '--disable-crash-reporter',
    // No question for the system's keyring: this profile holds no passwords.
    '--password-store=basic',
    '--use-mock-keychain',
    `--disable-features=${DISABLED_FEATURES.join(',')}`,
    // From an administrator's terminal, Chrome and Edge would start themselves anew and lose the pipe to the host.
    ...(process.platform === 'win32' ? ['--do-not-de-elevate', '--edge-skip-compat-layer-relaunch'] : []),
    // Chromium refuses its sandbox to root, and then warns about that in a bar across the window.
    ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
  ];
}

/** Makes the browser's profile ready and returns its folder. */
export function prepareProfile(browser: string, folder: string): string {
  // A browser from a snap package may not write into hidden folders.
  const isSnap = process.platform === 'linux' && realpathSync(browser) === '/usr/bin/snap';
  const profile = isSnap ? join(homedir(), 'snap/chromium/common/quorvantile') : folder;
  mkdirSync(join(profile, 'Default'), { recursive: true });
  setPreferences(join(profile, 'Default', 'Preferences'));
  removeForeignLock(join(profile, 'SingletonLock'));
  return profile;
}

function setPreferences(path: string): void {
  let preferences: Record<string, unknown> = {};
  try {
    preferences = JSON.parse(readFileSync(path, 'utf8'));
  } catch {
    // A new profile, or one that the browser itself would begin anew.
  }
  for (const [key, value] of Object.entries(PREFERENCES)) {
    preferences[key] = typeof value === 'object' ? Object.assign(preferences[key] ?? {}, value) : value;
  }
  writeFileSync(path, JSON.stringify(preferences));
}

/** After a crash, a computer that has a new network name since then takes its own lock for another computer's. */
function removeForeignLock(path: string): void {
  try {
    if (!readlinkSync(path).startsWith(`${hostname()}-`)) rmSync(path);
  } catch {
    // There is no lock.
  }
}
