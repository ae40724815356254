/** For tests of the page: the host's own channels and events, on an empty database that goes when the test ends. */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import { setWindowSource } from '../base/events.ts';
import { setUserDataFolder } from '../base/paths.ts';
import { closeDatabase, useDatabaseFolder } from '../db/index.ts';
import { CHANNEL_HANDLERS } from '../host/channels/table.ts';
import { type Channel, createDesktopApi, type DesktopApi } from '../shared/api/desktopApi.ts';

export interface TestHost {
  api: DesktopApi;
  /** What the page has called so far. */
  calls: Channel[];
  /** Sees every call first. It may throw, or give a promise for which the answer has to wait. */
  intercept(next: (channel: Channel) => unknown): void;
  /** Lets the nth call of a channel from now on fail before the host has heard of it. */
  fail(channel: Channel, nth?: number): void;
}

/** To be called in a test or in `beforeEach`. Puts `desktopAPI` in place. */
export function startTestHost(): TestHost {
  const folder = mkdtempSync(join(tmpdir(), 'quorvantile-page-'));
  setUserDataFolder(folder);
  useDatabaseFolder(folder);
  const listeners = new Set<{ channel: string; listener: (payload: never) => void }>();
  const calls: Channel[] = [];
  let intercept: (channel: Channel) => unknown = () => undefined;
  let ended = false;

  const window = {
    send(event: string, payload: unknown) {
      for (const { channel, listener } of [...listeners]) {
        if (channel === event) listener(structuredClone(payload) as never);
      }
    },
    isDestroyed: () => false,
  };
  setWindowSource({ windows: () => [window], focusedWindow: () => window });
  onTestFinished(() => {
    ended = true;
    setWindowSource({ windows: () => [], focusedWindow: () => null });
    closeDatabase();
    rmSync(folder, { recursive: true });
  });

  const api = createDesktopApi({
    async invoke(channel, args) {
      // What a test leaves under way must not reach the database of the next one.
      if (ended) return undefined;
      calls.push(channel as Channel);
      const onItsWay = intercept(channel as Channel);
      const handler = CHANNEL_HANDLERS[channel as Channel] as (...args: unknown[]) => unknown;
      // Nothing the page holds is the host's own record.
      const answer = structuredClone(await handler(...structuredClone(args)));
      await onItsWay;
      return answer;
    },
    subscribe(channel, listener) {
      const subscription = { channel, listener };
      listeners.add(subscription);
      return () => listeners.delete(subscription);
    },
    send() {},
  });
  globalThis.desktopAPI = api;
  return {
    api,
    calls,
    intercept(next) {
      intercept = next;
    },
    fail(channel, nth = 1) {
      let left = nth;
      intercept = (called) => {
        if (called === channel && --left === 0) throw new Error('没连上');
      };
    },
  };
}
