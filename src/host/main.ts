/**
 * The host's way from start to end. All of the start happens in one turn, so that no page is heard before the house is
 * in order; the window, the web server and everything else that takes time goes on by itself.
 */
import { attachPromptOverrideStore } from '../ai/promptRegistry/overrideStore.ts';
import { ensureImagesFolder } from '../base/images.ts';
import { setUserDataFolder, userDataPath } from '../base/paths.ts';
import { startBuiltinService } from '../builtin/builtinService.ts';
import { refreshEmbeddingTokenForBuiltin } from '../builtin/login.ts';
import { healDoubledCourses } from '../course/newCopies.ts';
import { cleanupExpired } from '../db/callLog.ts';
import { closeDatabase, useDatabaseFolder } from '../db/index.ts';
import { refreshAllKbCounts } from '../db/knowledge/bases.ts';
import { isDiskFull } from '../db/passingFailure.ts';
import { peekSetting } from '../db/settings.ts';
import { setEmbeddingTokenRefresher } from '../kb/embeddingRequest.ts';
import { endSearches } from '../kb/search/searcher.ts';
import { startAttendanceScan, stopAttendanceScan } from '../practice/goals/attendance.ts';
import { log } from '../shared/log.ts';
import { dropOldSpeech } from '../speech/tts/cache.ts';
import { getWebAccessInfo, getWebPort } from '../web/addresses.ts';
import { startWebServer, stopWebServer } from '../web/server.ts';
import { devServerUrl, isPackaged, pageFolder, resourcesFolder } from './build.ts';
import { CHANNEL_HANDLERS } from './channels/table.ts';
import { cleanUpInterruptedWork } from './interruptedWork.ts';
import { startLog } from './logging.ts';
import { createMainWindow, getMainWindow } from './mainWindow.ts';
import { pageServices } from './pageServices.ts';
import { findBrowser, hasDisplay } from './shell/browserProgram.ts';
import { browserShell } from './shell/browserWindow.ts';
import type { DesktopShell } from './shell/DesktopShell.ts';
import { headlessShell } from './shell/headless.ts';
import { leaveAddress, lockSingleInstance, readAddress, releaseSingleInstance } from './singleInstance.ts';
import { findUserDataFolder, prepareUserDataFolder } from './userDataFolder.ts';

const CLEAN_UP_INTERVAL_MS = 3600 * 1000;
/** Who never has the program open for an hour has things cleaned up too, but not while it starts. */
const FIRST_CLEAN_UP_MS = 60 * 1000;

let cleanUpTimer: NodeJS.Timeout | undefined;
let stopping = false;

function startHost(): void {
  const folder = findUserDataFolder();
  setUserDataFolder(folder);
  useDatabaseFolder(folder);
  try {
    prepareUserDataFolder(folder);
  } catch (error) {
    const { path = folder } = error as NodeJS.ErrnoException;
    refuseFolder(`write to ${path}`);
  }
  startLog();
  if (!isPackaged) log.info('[Dev] userData redirected to:', folder);

  try {
    if (!lockSingleInstance(() => showWindow(shell))) {
      console.log(['Quorvantile is already running', readAddress()].filter(Boolean).join(': '));
      process.exit(0);
    }
  } catch (error) {
    log.warn('[Host] The data folder can not be locked:', error);
    refuseFolder(
      isDiskFull(error)
        ? `write to ${folder}, whose disk is full`
        : `lock files in ${folder}, as on some network drives`,
    );
  }
  // Not only once: npm hands on the Ctrl+C that has come from the terminal already, and nothing may cut the end short.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, stopHost);

  ensureImagesFolder();
  const shell = chooseShell();
  openWindow(shell);
  registerChannelHandlers();
  startBuiltinService();
  setEmbeddingTokenRefresher(refreshEmbeddingTokenForBuiltin);
  attachPromptOverrideStore();
  cleanUpInterruptedWork();
  healDoubledCourses();
  startWebServer({
    handlers: CHANNEL_HANDLERS,
    rendererDir: pageFolder,
    isPackaged,
    resourcesDir: resourcesFolder,
    onListening: printAddresses,
    onPortRefused: printRefusedPort,
  });
  cleanUpTimer = setTimeout(cleanUp, FIRST_CLEAN_UP_MS);
  startAttendanceScan();
  keepRunning();
}

function refuseFolder(reason: string): never {
  console.error(`Quorvantile can't ${reason}; QUORVANTILE_DATA names another data folder.`);
  process.exit(1);
}

async function stopHost(): Promise<void> {
  if (stopping) return;
  stopping = true;
  clearTimeout(cleanUpTimer);
  stopAttendanceScan();
  stopWebServer();
  await getMainWindow()?.close();
  await endSearches();
  // Brings everything into the one file that people copy when they keep a backup.
  closeDatabase();
  releaseSingleInstance();
  process.exit(0);
}

function chooseShell(): DesktopShell {
  if (process.env.QUORVANTILE_HEADLESS) return headlessShell;
  const browser = findBrowser();
  if (!browser || !hasDisplay()) {
    console.log(`No window opens: ${browser ? 'there is no display' : 'it needs Chrome, Edge or Chromium'}.`);
    return headlessShell;
  }
  return browserShell({
    browser,
    profileFolder: userDataPath('window'),
    devServerUrl,
    pageLogLevel: isPackaged ? 'error' : 'debug',
    isDark: () => peekSetting('theme') === 'dark',
  });
}

function openWindow(shell: DesktopShell): void {
  createMainWindow(shell, pageServices, {
    // On macOS a program lives on without windows, until it is started again or ended.
    onClosed: () => {
      if (process.platform !== 'darwin') stopHost();
    },
    onUnavailable: () => console.log('No window could be opened; open the address in any browser.'),
  });
}

function showWindow(shell: DesktopShell): void {
  const window = getMainWindow();
  if (window) window.focus();
  else openWindow(shell);
}

/** The first use of the database, which opens it and brings it up to date. */
function registerChannelHandlers(): void {
  log.info('[IPC] Registering IPC handlers');
  try {
    refreshAllKbCounts();
  } catch (error) {
    log.error('[IPC] 知识库计数没重算成，界面上沿用库里旧值:', error);
  }
  log.info('[IPC] All handlers registered');
}

async function cleanUp(): Promise<void> {
  await cleanupExpired().catch((error) => log.error('[Cleanup] Failed to clean expired logs/tasks:', error));
  await dropOldSpeech().catch((error) => log.error('[Cleanup] Failed to delete old narration:', error));
  if (!stopping) cleanUpTimer = setTimeout(cleanUp, CLEAN_UP_INTERVAL_MS);
}

function printAddresses(): void {
  const { port, urls } = getWebAccessInfo();
  const address = `http://localhost:${port}`;
  console.log(`Quorvantile is running: ${address}`);
  if (urls.length > 0) console.log(`On phones and other computers of the network: ${urls.join('  ')}`);
  leaveAddress(address);
}

function printRefusedPort(port: number): void {
  const consequence =
    port === getWebPort()
      ? 'no browser can open Quorvantile; QUORVANTILE_WEB_PORT'
      : "phones can't use the microphone; QUORVANTILE_WEB_TLS_PORT";
  console.log(`Port ${port} is not free, so ${consequence} sets another one.`);
}

/** From now on a mistake in one corner must not end everything that people are working with. */
function keepRunning(): void {
  // Once the terminal is gone, telling it of a mistake is the next one.
  for (const output of [process.stdout, process.stderr]) output.on('error', () => {});
  process.on('uncaughtException', (error) => log.error('[Host] Uncaught error:', error));
  process.on('unhandledRejection', (error) => log.error('[Host] Unhandled rejection:', error));
}

startHost();
