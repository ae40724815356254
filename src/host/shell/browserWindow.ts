/**
 * The window of the program: a Chromium-family browser in application mode, driven over a pipe. The page comes from an
 * address that exists only in this window, and calls the host through a function that works in its main frame alone.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import puppeteer, { type Browser, type CDPSession, type Protocol } from 'puppeteer-core';
import { PAGE_ADDRESS } from '../../shared/api/windowCarrier.ts';
import { log } from '../../shared/log.ts';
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

export interface BrowserShellOptions {
  browser: string;
  profileFolder: string;
  /** The address of the development page server, which then takes the place of the built page. */
  devServerUrl: string | undefined;
  pageLogLevel: PageLogLevel;
}

interface OpenWindow {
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
      let destroyed = false;
      const opening = openWindow(options, services);
      opening.then(
        ({ browser }) => {
          const close = () => {
            if (destroyed) return;
            destroyed = true;
            events.onClosed();
          };
          if (browser.connected) browser.on('disconnected', close);
          else close();
        },
        (error) => {
          log.error('[Window] The window could not be opened:', error);
          destroyed = true;
          events.onUnavailable();
        },
      );
      return shellWindow(opening, () => destroyed);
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
    close: () => opening.then(({ browser }) => browser.close()).catch(ignore),
    minimize: () => order((window) => setWindowState(window, 'minimized')),
    maximize: () => order((window) => setWindowState(window, 'maximized')),
    unmaximize: () => order((window) => setWindowState(window, 'normal')),
    isMaximized: () => isIn('maximized'),
    isFullScreen: () => isIn('fullscreen'),
    chooseFiles: async (extensions) => chooseFiles((await opening).page, extensions),
  };
}

async function openWindow(options: BrowserShellOptions, services: PageServices): Promise<OpenWindow> {
  const profile = prepareProfile(options.browser, options.profileFolder);
  const browser = await puppeteer.launch({
    executablePath: options.browser,
    pipe: true,
    ignoreDefaultArgs: true,
    args: browserArguments(profile, writeSplash(profile)),
    waitForInitialPage: false,
    // The host ends the browser itself.
    handleSIGINT: false,
    handleSIGTERM: false,
    handleSIGHUP: false,
  });
  try {
    const root = await browser.target().createCDPSession();
    const target = await browser.waitForTarget((candidate) => candidate.type() === 'page');
    const page = await target.createCDPSession();
    const { targetInfo } = await page.send('Target.getTargetInfo');
    const { targetId } = targetInfo;
    const address = options.devServerUrl ?? PAGE_ADDRESS;
    const { origin } = new URL(address);

    forwardPageLog(page, options.pageLogLevel);
    const content = await startContentServer(services);
    browser.on('disconnected', content.close);
    const send = await carryCalls(page, { frameId: targetId, origin }, services, content);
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

    log.info('Loading renderer from:', address);
    const { errorText } = await page.send('Page.navigate', { url: address });
    if (errorText) log.error('Failed to load:', { errorDescription: errorText });
    return { browser, root, page, targetId, send };
  } catch (error) {
    await browser.close().catch(ignore);
    throw error;
  }
}

/** Shown in the window while the page loads. From a file, as the window is called by the address until it has a title. */
function writeSplash(folder: string): string {
  const file = join(folder, 'Quorvantile.html');
  writeFileSync(file, splash);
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
    if (targetInfo.url.startsWith('devtools://')) return;
    const close = () => root.send('Target.closeTarget', { targetId: targetInfo.targetId }).catch(ignore);
    setTimeout(close, EMPTY_WINDOW_MS).unref();
  });
  await root.send('Target.setDiscoverTargets', { discover: true });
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
