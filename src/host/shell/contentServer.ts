/**
 * Hands the window what is large. The pipe to the browser is quick with short messages, but eight times slower than a
 * connection with a whole map or a photo; so the browser fetches those from here, at an address that only it is told.
 */
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { takeLongAnswer } from '../../base/calls.ts';
import type { FileAnswer } from '../../base/images.ts';
import type { PageServices } from './DesktopShell.ts';

export interface ContentServer {
  /** Where the content of a page's or a picture's address is found. */
  locate: (url: URL) => string;
  close: () => void;
}

export async function startContentServer(services: PageServices): Promise<ContentServer> {
  const secret = randomUUID();

  const find = async (address: string): Promise<FileAnswer> => {
    const url = new URL(address);
    if (url.protocol === 'app-image:') return services.readImage(address);
    const answer = takeLongAnswer(url.pathname);
    if (answer === undefined) return services.readPageFile(url.pathname);
    return { status: 200, body: answer, contentType: 'application/json' };
  };

  const server = createServer(async (request, response) => {
    const [, key, address = ''] = request.url!.split('/');
    const found = key === secret ? find(decodeURIComponent(address)) : Promise.reject();
    const { status, body, contentType } = await found.catch(() => ({
      status: 404,
      body: '',
      contentType: undefined,
    }));
    response.writeHead(status, {
      'Content-Type': contentType ?? 'text/plain; charset=utf-8',
      'Cache-Control': 'no-store',
      // In development the page has another origin.
      'Access-Control-Allow-Origin': '*',
    });
    response.end(body);
  });
  server.listen(0, '127.0.0.1').unref();
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;

  return {
    locate: (url) => `http://127.0.0.1:${port}/${secret}/${encodeURIComponent(url.href)}`,
    close: () => {
      server.close();
      server.closeAllConnections();
    },
  };
}
