import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { networkInterfaces } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { getWebAccessInfo, getWebPort, getWebTlsPort, openPorts, setPackagedResources } from './addresses.ts';

vi.mock('node:os', async (original) => ({ ...(await original<object>()), networkInterfaces: vi.fn() }));

const LOOPBACK = { address: '127.0.0.1', family: 'IPv4', internal: true };
const network = (...addresses: string[]) =>
  vi.mocked(networkInterfaces).mockReturnValue({
    lo: [LOOPBACK],
    eth0: [{ address: 'fe80::1', family: 'IPv6', internal: false }],
    wlan0: addresses.map((address) => ({ address, family: 'IPv4', internal: false })),
  } as never);

beforeEach(() => {
  vi.stubEnv('QUORVANTILE_WEB_PORT', undefined);
  vi.stubEnv('QUORVANTILE_WEB_TLS_PORT', undefined);
});
afterEach(() => vi.unstubAllEnvs());

it.each([
  [undefined, undefined, 8321, 8322],
  ['', '', 8321, 8322],
  ['0', '0', 8321, 8322],
  ['70000', 'x', 8321, 8322],
  ['80.5', undefined, 8321, 8322],
  ['9000', undefined, 9000, 9001],
  ['9000', '9443', 9000, 9443],
])('reads the ports %j and %j as %i and %i', (http, https, port, tlsPort) => {
  vi.stubEnv('QUORVANTILE_WEB_PORT', http);
  vi.stubEnv('QUORVANTILE_WEB_TLS_PORT', https);
  expect([getWebPort(), getWebTlsPort()]).toEqual([port, tlsPort]);
});

it('lists the addresses for other devices, and the app where there is one', () => {
  const resources = mkdtempSync('/tmp/quorvantile-resources-');
  setPackagedResources(resources);
  for (const port of [8321, 8322]) openPorts.add(port);
  network('192.168.1.5', '10.0.0.2');
  expect(getWebAccessInfo()).toEqual({
    enabled: true,
    port: 8321,
    urls: ['http://192.168.1.5:8321', 'http://10.0.0.2:8321'],
    httpsPort: 8322,
    httpsUrls: ['https://192.168.1.5:8322', 'https://10.0.0.2:8322'],
    apkUrl: null,
  });
  writeFileSync(join(resources, 'quorvantile-shell.apk'), 'app');
  expect(getWebAccessInfo().apkUrl).toBe('http://192.168.1.5:8321/apk/quorvantile-shell.apk');
  openPorts.delete(8321);
  expect(getWebAccessInfo()).toMatchObject({
    enabled: false,
    urls: [],
    httpsUrls: ['https://192.168.1.5:8322', 'https://10.0.0.2:8322'],
    apkUrl: null,
  });
  rmSync(resources, { recursive: true });
});
