/**
 * The window of the program: a Chromium-family browser in application mode, driven over a pipe. The page comes from an
 * address that exists only in this window, and calls the host through a function that works in its main frame alone.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import type { Browser, CDPSession, Protocol } from 'puppeteer-core';
import { PAGE_ADDRESS } from '../../shared/api/windowCarrier.ts';
import { log } from '../../shared/log.ts';
import { browserPipe } from './browserPipe.ts';
import { browserArguments, prepareProfile } from './browserProgram.ts';
import { type ContentServer, startContentServer } from './contentServer.ts';
import type { DesktopShell, PageServices, ShellWindow } from './DesktopShell.ts';
import { chooseFiles } from './fileChooser.ts';
import { openLink } from './openWithSystem.ts';
import { carryCalls } from './pageCalls.ts';
import { forwardPageLog, type PageLogLevel } from './pageLog.ts';
import splash from './splash.html?raw';

/** A new window that asks for no page in this time is an empty one. */
const EMPTY_WINDOW_MS = 1000;
/** How long a browser may take to end after its connection. */
const BROWSER_END_MS = 1000;

interface BrowserShellOptions {
  browser: string;
  profileFolder: string;
  /** The address of the development page server, which then takes the place of the built page. */
  devServerUrl: string | undefined;
  pageLogLevel: PageLogLevel;
  /** Whether the page was dark when it was last shown: then nothing before it is bright. */
  isDark: () => boolean;
}

interface OpenWindow {
  program: ChildProcess;
  browser: Browser;
  /** Speaks for the whole browser. */
  root: CDPSession;
  page: CDPSession;
  /** Names the window and the main frame of its page. */
  targetId: string;
  send: (event: string, payload: unknown) => void;
}

export function browserShell(options: BrowserShellOptions): DesktopShell {
  return {
    createWindow(services, events) {
      let state: 'starting' | 'loading' | 'open' | 'destroyed' = 'starting';
      const enter = (next: 'loading' | 'open') => {
        if (state !== 'destroyed') state = next;
      };
      const destroy = (report: () => void) => {
        if (state === 'destroyed') return;
        state = 'destroyed';
        report();
      };
      const fail = (error: unknown) =>
        destroy(() => {
          log.error('[Window] The window could not be opened:', error);
          events.onUnavailable();
        });

      const open = async () => {
        const program = startBrowser(options);
        program.on('error', fail);
        program.stdio[4]!.once('data', () => enter('loading'));
        program.on('exit', (code) => {
          // People also close a window whose page is not there yet; then the browser ends well.
          if (state === 'open' || (state === 'loading' && code === 0)) destroy(events.onClosed);
          else fail(new Error(`The browser has ended (${code})`));
        });
        try {
          const window = await openWindow(program, options, services);
          enter('open');
          return window;
        } catch (error) {
          // When the window was closed, the connection breaks a moment before the browser ends.
          await Promise.race([once(program, 'exit'), delay(BROWSER_END_MS)]);
          program.kill();
          throw error;
        }
      };
      const opening = open();
      opening.catch(fail);
      return shellWindow(opening, () => state === 'destroyed');
    },
  };
}

function shellWindow(opening: Promise<OpenWindow>, isDestroyed: () => boolean): ShellWindow {
  let open: OpenWindow | null = null;
  opening.then((window) => {
    open = window;
  }, ignore);
  /** Orders to a window that closes meanwhile come to nothing. */
  const order = (action: (window: OpenWindow) => Promise<unknown>) => {
    opening.then(action).catch(ignore);
  };
  const isIn = async (state: Protocol.Browser.WindowState) =>
    (await opening.then(readBounds)).bounds.windowState === state;

  return {
    isDestroyed,
    // A page that is not there yet misses nothing: it reads the state of things when it starts.
    send: (event, payload) => open?.send(event, payload),
    focus: () =>
      order(async (window) => {
        const { bounds } = await readBounds(window);
        if (bounds.windowState === 'minimized') await setWindowState(window, 'normal');
        await window.page.send('Page.bringToFront');
      }),
    close: async () => {
      const window = await opening.catch(ignore);
      if (!window || isDestroyed()) return;
      const ended = once(window.program, 'exit');
      await window.browser.close();
      await ended;
    },
    minimize: () => order((window) => setWindowState(window, 'minimized')),
    maximize: () => order((window) => setWindowState(window, 'maximized')),
    unmaximize: () => order((window) => setWindowState(window, 'normal')),
    isMaximized: () => isIn('maximized'),
    isFullScreen: () => isIn('fullscreen'),
    chooseFiles: async (extensions) => chooseFiles((await opening).page, extensions),
  };
}

function startBrowser(options: BrowserShellOptions): ChildProcess {
  const profile = prepareProfile(options.browser, options.profileFolder);
  const isDark = options.isDark();
  const args = browserArguments(profile, writeSplash(profile, isDark));
  if (isDark) args.push('--force-dark-mode');
  if (options.devServerUrl) args.push('--auto-open-devtools-for-tabs');
  return spawn(options.browser, [...args, '--remote-debugging-pipe'], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
    // A Ctrl+C in the terminal is for the host, which ends the browser itself.
    detached: process.platform !== 'win32',
    // On Linux the colour of an empty window is that of the system's theme.
    env: isDark ? { ...process.env, GTK_THEME: 'Adwaita:dark' } : process.env,
  });
}

async function openWindow(
  program: ChildProcess,
  options: BrowserShellOptions,
  services: PageServices,
): Promise<OpenWindow> {
  const transport = browserPipe(program);
  // Slow to load, so it comes while the browser starts.
  const { default: puppeteer } = await import('puppeteer-core');
  if (program.stdio[4]!.destroyed) throw new Error('The browser has ended');
  const browser = await puppeteer.connect({ transport, defaultViewport: null });
  const root = await browser.target().createCDPSession();
  const target = await browser.waitForTarget(
    (candidate) => candidate.type() === 'page' && !isDeveloperTools(candidate.url()),
  );
  const page = await target.createCDPSession();
  const { targetInfo } = await page.send('Target.getTargetInfo');
  const { targetId } = targetInfo;
  const address = options.devServerUrl ?? PAGE_ADDRESS;
  const { origin } = new URL(address);

  forwardPageLog(page, options.pageLogLevel);
  const content = await startContentServer(services);
  browser.on('disconnected', content.close);
  const send = await carryCalls(page, { frameId: targetId, origin }, services);
  await keepToOnePage(root, targetId);
  await answerRequests(root, targetId, origin, content);
  await root.send('Browser.grantPermissions', {
    origin,
    permissions: ['audioCapture', 'clipboardSanitizedWrite'],
  });
  // On macOS a browser goes on without windows.
  root.on('Target.targetDestroyed', (event) => {
    if (event.targetId === targetId) browser.close().catch(ignore);
  });

  root.on('Target.targetCrashed', ({ targetId: crashed, status, errorCode }) => {
    if (crashed !== targetId) return;
    log.error('Renderer process crashed:', { killed: status === 'killed' });
    log.error('Renderer process gone:', { reason: status, exitCode: errorCode });
  });

  // Between the splash and the page the window is empty for a moment.
  const color = options.isDark() ? { r: 18, g: 15, b: 32 } : { r: 241, g: 237, b: 227 };
  await page.send('Emulation.setDefaultBackgroundColorOverride', { color });
  log.info('Loading renderer from:', address);
  const { errorText } = await page.send('Page.navigate', { url: address });
  if (errorText) log.error('Failed to load:', { errorDescription: errorText });
  return { program, browser, root, page, targetId, send };
}

/** Shown in the window while the page loads. From a file, as the window is called by the address until it has a title. */
function writeSplash(folder: string, isDark: boolean): string {
  const file = join(folder, 'Quorvantile.html');
  writeFileSync(file, isDark ? splash.replace('<html', '<html data-theme="dark"') : splash);
  return pathToFileURL(file).href;
}

/**
 * Answers for the page's own files and for pasted pictures, and lets no other document into the window: a foreign page
 * would find the host's functions there.
 */
async function answerRequests(
  root: CDPSession,
  targetId: string,
  origin: string,
  content: ContentServer,
): Promise<void> {
  const answer = async ({ requestId, request, frameId }: Protocol.Fetch.RequestPausedEvent) => {
    const url = new URL(request.url);
    if (url.protocol === 'app-image:' || url.href.startsWith(PAGE_ADDRESS)) {
      return root.send('Fetch.continueRequest', { requestId, url: content.locate(url) });
    }
    if (url.origin === origin) return root.send('Fetch.continueRequest', { requestId });

    await root.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
    if (frameId === targetId) return openLink(url.href);
    const { targetInfos } = await root.send('Target.getTargets');
    // What a frame inside the page wants to show instead of itself is no link that the user followed.
    if (!targetInfos.some((target) => target.type === 'page' && target.targetId === frameId)) return;
    root.send('Target.closeTarget', { targetId: frameId }).catch(ignore);
    // A new window that comes from nowhere wants to show the browser's own start page.
    if (request.headers.Referer) openLink(url.href);
  };
  root.on('Fetch.requestPaused', (event) => {
    // Fails when the page has gone before its answer came.
    answer(event).catch(ignore);
  });
  await root.send('Fetch.enable', {
    patterns: [
      { urlPattern: `${PAGE_ADDRESS}*` },
      { urlPattern: 'app-image://*' },
      { urlPattern: '*', resourceType: 'Document' },
    ],
  });
}

/** Closes the windows that the browser's own keys and menus open; one with an address closes when it asks for its page. */
async function keepToOnePage(root: CDPSession, targetId: string): Promise<void> {
  root.on('Target.targetCreated', ({ targetInfo }) => {
    if (targetInfo.type !== 'page' || targetInfo.targetId === targetId) return;
    if (isDeveloperTools(targetInfo.url)) return;
    const close = () => root.send('Target.closeTarget', { targetId: targetInfo.targetId }).catch(ignore);
    setTimeout(close, EMPTY_WINDOW_MS).unref();
  });
  await root.send('Target.setDiscoverTargets', { discover: true });
}

function isDeveloperTools(url: string): boolean {
  return url.startsWith('devtools://');
}

function readBounds({ root, targetId }: OpenWindow) {
  return root.send('Browser.getWindowForTarget', { targetId });
}

async function setWindowState(window: OpenWindow, windowState: Protocol.Browser.WindowState): Promise<void> {
  const { windowId, bounds } = await readBounds(window);
  // From one special state to another the way leads through the normal one.
  if (bounds.windowState !== 'normal' && windowState !== 'normal') await setWindowState(window, 'normal');
  await window.root.send('Browser.setWindowBounds', { windowId, bounds: { windowState } });
}

function ignore(): void {}
