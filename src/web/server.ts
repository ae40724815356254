/**
 * The local web server: it gives the page to phones, tablets and other computers of the network, lets it call every
 * channel and pushes the host's events. The same routes answer over HTTP and, with a certificate, over HTTPS.
 */
import { createServer, type IncomingMessage, type RequestListener, type ServerResponse } from 'node:http';
import type { Server, Socket } from 'node:net';
import type { Duplex } from 'node:stream';
import { type HandlerTable, takeLongAnswer } from '../base/calls.ts';
import { FIRST_ANSWERS_PATH } from '../shared/api/messages.ts';
import { errorMessage } from '../shared/errorMessage.ts';
import { log } from '../shared/log.ts';
import {
  ANDROID_SHELL_URL_PATH,
  getWebPort,
  getWebTlsPort,
  listLanIPv4,
  openPorts,
  setPackagedResources,
} from './addresses.ts';
import { sendError, sendJsonText } from './answers.ts';
import { loadOrCreateTlsCertificate } from './certificate.ts';
import { networkChannels } from './channels.ts';
import { devServerTarget, proxyToDevServer, proxyUpgradeToDevServer } from './devServer.ts';
import { startDiscovery, stopDiscovery } from './discovery.ts';
import { openEventStream } from './eventStream.ts';
import { hasBuiltRenderer, serveAndroidApk, serveImage, serveRendererFile, serveTtsAudio } from './files.ts';
import { firstAnswers } from './firstAnswers.ts';
import { handleInvoke } from './invoke.ts';
import { closePageSockets, openPageSocket } from './pageSocket.ts';
import { createSecureServer } from './secureServer.ts';
import { cleanStaleUploads, handleFileUpload } from './uploads.ts';
import { addressByNumber, hasForeignName, isForeignPage } from './visitors.ts';

interface WebServerOptions {
  /** The channel table. */
  handlers: HandlerTable;
  /** The folder of the built page. */
  rendererDir: string;
  isPackaged: boolean;
  /** The resources folder of a packaged program. */
  resourcesDir: string;
  /** Called once pages can be opened. */
  onListening?: () => void;
  /** Called for a port that another program has, or that this user may not open. */
  onPortRefused?: (port: number) => void;
}

type UpgradeListener = (request: IncomingMessage, socket: Duplex, head: Buffer) => void;

let httpServer: Server | null = null;
let httpsServer: Server | null = null;
const connections = new Set<Socket>();

export function startWebServer(options: WebServerOptions): void {
  if (httpServer) return;
  setPackagedResources(options.isPackaged ? options.resourcesDir : null);
  const channels = networkChannels(options.handlers);
  const onRequest: RequestListener = (request, response) => {
    route(request, response, { ...options, handlers: channels }).catch((error) => {
      log.error('[Web] request error:', error);
      if (response.headersSent) response.end();
      else sendError(response, 500, 'Internal error');
    });
  };
  const onUpgrade: UpgradeListener = (request, socket, head) => {
    if (hasForeignName(request) || isForeignPage(request)) socket.end('HTTP/1.1 403 Forbidden\r\n\r\n');
    else if (request.url === '/api/socket') openPageSocket(request, socket, head, channels);
    else proxyUpgradeToDevServer(request, socket, head, devServerTarget(options.isPackaged));
  };

  const port = getWebPort();
  httpServer = watch(createServer(KEEP_ALIVE, onRequest)).on('upgrade', onUpgrade);
  httpServer.on('error', (error) => {
    log.warn('[Web] server error:', error.message);
    if (!openPorts.has(port)) options.onPortRefused?.(port);
  });
  httpServer.listen(port, () => {
    openPorts.add(port);
    log.info(`[Web] HTTP server listening on port ${port}`);
    logAddresses('http', port, '本机访问', '局域网访问');
    startDiscovery(port);
    options.onListening?.();
  });
  cleanStaleUploads();
  void startHttpsServer(onRequest, onUpgrade, options);
}

async function startHttpsServer(
  onRequest: RequestListener,
  onUpgrade: UpgradeListener,
  options: WebServerOptions,
): Promise<void> {
  const certificate = await loadOrCreateTlsCertificate();
  if (!certificate) {
    log.warn('[Web] 无可用 TLS 证书，跳过 HTTPS —— 手机网页上的打电话功能将不可用');
    return;
  }
  // The server may have been stopped, or started once more, while the certificate was made.
  if (!httpServer || httpsServer) return;
  const port = getWebTlsPort();
  const fail = (error: unknown) => {
    log.warn('[Web] HTTPS server error:', errorMessage(error));
    if (!openPorts.has(port)) options.onPortRefused?.(port);
  };
  try {
    const server = watch(createSecureServer({ ...KEEP_ALIVE, ...certificate }, onRequest));
    server.on('upgrade', onUpgrade);
    server.on('error', fail);
    server.listen(port, () => {
      openPorts.add(port);
      log.info(`[Web] HTTPS server listening on port ${port}`);
      logAddresses('https', port, '本机 HTTPS', '局域网 HTTPS(手机打电话)');
    });
    httpsServer = server;
  } catch (error) {
    fail(error);
  }
}

export function stopWebServer(): void {
  stopDiscovery();
  closePageSockets();
  openPorts.clear();
  for (const server of [httpsServer, httpServer]) server?.close();
  // Event streams stay open for ever and would keep the program alive.
  for (const connection of connections) connection.destroy();
  httpsServer = null;
  httpServer = null;
}

/** Probes of the operating system find phones that left without a word; their connections would pile up. */
const KEEP_ALIVE = { keepAlive: true, keepAliveInitialDelay: 60_000 };

function watch<T extends Server>(server: T): T {
  // Neither an idle connection ends by itself nor an upload over weak Wi-Fi, which can take longer than five minutes.
  Object.assign(server, { timeout: 0, keepAliveTimeout: 0, requestTimeout: 0 });
  server.on('connection', (connection) => {
    connections.add(connection);
    connection.on('close', () => connections.delete(connection));
  });
  return server;
}

function logAddresses(scheme: string, port: number, local: string, lan: string): void {
  const addresses = listLanIPv4();
  if (addresses.length === 0) log.info(`[Web] ${local}: ${scheme}://localhost:${port}`);
  for (const address of addresses) log.info(`[Web] ${lan}: ${scheme}://${address}:${port}`);
}

async function route(
  request: IncomingMessage,
  response: ServerResponse,
  options: WebServerOptions,
): Promise<void> {
  const { method } = request;
  const { pathname } = new URL(request.url!, 'http://localhost');
  const reads = method === 'GET' || method === 'HEAD';

  if (hasForeignName(request)) {
    const address = addressByNumber(request);
    return sendError(response, 403, `这个网址打不开 Quorvantile，请改用 ${address}`);
  }
  if (pathname.startsWith('/api/')) {
    if (method === 'OPTIONS') return answerPreflight(response);
    if (isForeignPage(request)) return sendError(response, 403, 'Forbidden');
    const call = API_ROUTES[`${method} ${pathname}`];
    if (call) return call(request, response, options);
    const answer = takeLongAnswer(pathname);
    if (answer !== undefined) {
      response.setHeader('Cache-Control', 'no-store');
      return sendJsonText(response, 200, answer);
    }
  }
  if (method === 'GET' && pathname.startsWith('/images/')) {
    return serveImage(request, response, pathname.slice('/images/'.length));
  }
  if (reads && pathname.startsWith('/tts/')) {
    return serveTtsAudio(request, response, pathname.slice('/tts/'.length));
  }
  if (reads && pathname === ANDROID_SHELL_URL_PATH) return serveAndroidApk(request, response);
  if (!reads) return sendError(response, 405, 'Method not allowed');
  // The development page server goes first: an older build may still lie in the folder.
  const devServer = devServerTarget(options.isPackaged);
  if (devServer || !hasBuiltRenderer(options.rendererDir)) {
    return proxyToDevServer(request, response, devServer);
  }
  return serveRendererFile(request, response, options.rendererDir, pathname);
}

type ApiRoute = (
  request: IncomingMessage,
  response: ServerResponse,
  options: WebServerOptions,
) => void | Promise<void>;

const API_ROUTES: Record<string, ApiRoute> = {
  'POST /api/invoke': (request, response, { handlers }) => handleInvoke(request, response, handlers),
  [`GET ${FIRST_ANSWERS_PATH}`]: async (_request, response, { handlers }) => {
    response.setHeader('Cache-Control', 'no-store');
    sendJsonText(response, 200, await firstAnswers(handlers));
  },
  'GET /api/events': (_request, response) => openEventStream(response),
  'POST /api/files': handleFileUpload,
};

function answerPreflight(response: ServerResponse): void {
  response.writeHead(204, {
    'Access-Control-Allow-Origin': '*',
    'Access-Control-Allow-Methods': 'GET, POST, OPTIONS',
    'Access-Control-Allow-Headers': 'Content-Type, x-file-name',
    'Access-Control-Max-Age': '86400',
  });
  response.end();
}
