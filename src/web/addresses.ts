/** Where other devices reach this program: ports, addresses, and the Android app that they can download. */
import { statSync } from 'node:fs';
import { networkInterfaces } from 'node:os';
import { join } from 'node:path';
import { DEFAULT_WEB_PORT, type WebAccessInfo } from '../shared/records/system.ts';

export const ANDROID_SHELL_URL_PATH = '/apk/quorvantile-shell.apk';

/** On which the web server listens. */
export const openPorts = new Set<number>();

let packagedResources: string | null = null;

/** The resources folder of a packaged program; null in development. */
export function setPackagedResources(folder: string | null): void {
  packagedResources = folder;
}

export function getWebPort(): number {
  return validPort(process.env.QUORVANTILE_WEB_PORT) ?? DEFAULT_WEB_PORT;
}

export function getWebTlsPort(): number {
  return validPort(process.env.QUORVANTILE_WEB_TLS_PORT) ?? getWebPort() + 1;
}

function validPort(text: string | undefined): number | null {
  const port = Number(text);
  return Number.isInteger(port) && port >= 1 && port <= 65535 ? port : null;
}

export function listLanIPv4(): string[] {
  return Object.values(networkInterfaces())
    .flatMap((addresses) => addresses ?? [])
    .filter((address) => address.family === 'IPv4' && !address.internal)
    .map((address) => address.address);
}

export function androidShellPath(): string {
  return join(packagedResources ?? join(process.cwd(), 'android-shell'), 'quorvantile-shell.apk');
}

function androidShellSize(): number | null {
  try {
    const stats = statSync(androidShellPath());
    return stats.isFile() ? stats.size : null;
  } catch {
    return null;
  }
}

/** Only what can be opened right now: another program may have taken a port. */
export function getWebAccessInfo(): WebAccessInfo {
  const port = getWebPort();
  const httpsPort = getWebTlsPort();
  const urlsOf = (scheme: string, at: number) =>
    openPorts.has(at) ? listLanIPv4().map((address) => `${scheme}://${address}:${at}`) : [];
  const urls = urlsOf('http', port);
  const hasShell = urls.length > 0 && androidShellSize() !== null;
  return {
    enabled: openPorts.has(port),
    port,
    urls,
    httpsPort,
    httpsUrls: urlsOf('https', httpsPort),
    apkUrl: hasShell ? urls[0] + ANDROID_SHELL_URL_PATH : null,
  };
}
