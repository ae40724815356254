/**
 * HTTPS by HTTP/2. A phone that does not know the certificate refuses the page's socket and sends every call as a request.
 * Of HTTP/1 it allows six at a time, and calls that wait for a model would keep all others waiting. Whoever speaks HTTP/1,
 * as sockets do, is answered in it.
 */
import type { IncomingMessage, RequestListener, ServerResponse } from 'node:http';
import { createSecureServer as createHttp2Server, type Http2SecureServer } from 'node:http2';
import type { TlsOptions } from 'node:tls';

/** Bytes that may be on their way to the host: a book comes as fast as the Wi-Fi allows. */
const UPLOAD_WINDOW = 4 * 1024 * 1024;
/** MB. Beyond it a connection takes no more requests, and one answer alone can come to 30. */
const MOST_UNSENT = 500;

export function createSecureServer(options: TlsOptions, onRequest: RequestListener): Http2SecureServer {
  const server = createHttp2Server({
    ...options,
    noDelay: true,
    allowHTTP1: true,
    settings: { initialWindowSize: UPLOAD_WINDOW },
    maxSessionMemory: MOST_UNSENT,
  });
  server.on('session', (session) => session.setLocalWindowSize(UPLOAD_WINDOW));
  server.on('request', (request, response) => {
    if (request.httpVersionMajor > 1) request.headers.host = request.authority;
    onRequest(request as unknown as IncomingMessage, response as unknown as ServerResponse);
  });
  return server;
}
