import { afterEach, expect, it, vi } from 'vitest';
import type { WebAccessInfo } from '../../shared/records/system.ts';
import { readLanAddresses } from './LanAccessPanel.tsx';

afterEach(() => vi.unstubAllGlobals());

const nothing = { port: 8321, urls: [], httpsPort: 8322, httpsUrls: [], apkUrl: null };

it.each<[string, WebAccessInfo | null, string, string[], RegExp]>([
  [
    'the port is taken',
    { ...nothing, enabled: false },
    'http://quorvantile.localhost/',
    [],
    /8321 被别的程序占用/,
  ],
  ['there is no network', { ...nothing, enabled: true }, 'http://127.0.0.1:8321/', [], /没有连上局域网/],
  ['the host does not answer', null, 'http://localhost:8321/', [], /没有读到地址/],
  ['this page came over the network', null, 'http://pc.lan:8321/', ['http://pc.lan:8321'], /^$/],
])('offers only what other devices can open when %s', async (_, info, page, http, obstacle) => {
  vi.stubGlobal('location', new URL(page));
  const getAccessInfo = async () => info ?? Promise.reject(new Error());
  vi.stubGlobal('desktopAPI', { web: { getAccessInfo } });
  expect(await readLanAddresses()).toEqual({
    http,
    https: [],
    apk: null,
    obstacle: expect.stringMatching(obstacle),
  });
});
