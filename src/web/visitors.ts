/** Keeps foreign sites out. A browser acts for every page that it shows, also for one that wants to reach this program. */
import type { IncomingMessage } from 'node:http';
import { isIP, isIPv6 } from 'node:net';
import { hostname } from 'node:os';
import { LOCAL_NAME } from '../shared/localName.ts';

/** A site can point its own name at this computer; to the browser, our answers would then be the site's own. */
export function hasForeignName({ headers: { host } }: IncomingMessage): boolean {
  if (!URL.canParse(`http://${host ?? ''}`)) return true;
  const name = new URL(`http://${host}`).hostname.replace(/\.$/, '');
  const address = name.replace(/^\[(.*)\]$/, '$1');
  return !isIP(address) && !LOCAL_NAME.test(name) && name !== hostname().toLowerCase();
}

/** Where the same page is found without a name. */
export function addressByNumber({ socket }: IncomingMessage): string {
  const address = socket.localAddress?.replace(/^::ffff:/, '') ?? '';
  const scheme = 'encrypted' in socket ? 'https' : 'http';
  return `${scheme}://${isIPv6(address) ? `[${address}]` : address}:${socket.localPort}`;
}

/** Browsers name the site that they act for. */
export function isForeignPage({ headers }: IncomingMessage): boolean {
  if (headers.origin === undefined) return false;
  if (!URL.canParse(headers.origin)) return true;
  const { protocol, host } = new URL(headers.origin);
  const own = `${protocol}//${headers.host}`;
  return !URL.canParse(own) || new URL(own).host !== host;
}
