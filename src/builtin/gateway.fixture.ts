/** For tests: an empty user folder and the fake gateway, whose address is set as at the program's start. */
import { dirname } from 'node:path';
import { afterEach, beforeEach, vi } from 'vitest';
import { type FakeGateway, startGateway } from '../../fakes/gateway.ts';
import type { JsonRequest, Reply } from '../../fakes/jsonServer.ts';
import { setUserDataFolder } from '../base/paths.ts';
import { useTemporaryDatabase } from '../db/temporaryDatabase.fixture.ts';

const DAY_MS = 86_400_000;
let today = Date.UTC(2030, 0, 1, 9);

/** Every test has a day of its own, so that no waiting time reaches from one into the next. */
export function useGateway(): () => FakeGateway {
  const databaseFile = useTemporaryDatabase();
  let gateway: FakeGateway;
  beforeEach(async () => {
    setUserDataFolder(dirname(databaseFile()));
    gateway = await startGateway();
    vi.stubEnv('QUORVANTILE_BUILTIN_SERVICE_URL', ` ${gateway.url}// `);
    today += DAY_MS;
    vi.useFakeTimers({ toFake: ['Date'], now: today });
  });
  afterEach(async () => {
    vi.useRealTimers();
    vi.unstubAllEnvs();
    await gateway.close();
  });
  return () => gateway;
}

export function passTime(milliseconds: number): void {
  vi.setSystemTime(Date.now() + milliseconds);
}

/** What was sent to a path, whatever its query. */
export function requestsTo({ requests }: FakeGateway, path: string): JsonRequest[] {
  return requests.filter((request) => request.path.split('?')[0] === path);
}

/** Answers one path with this reply. */
export function replyTo(path: string, reply: Reply): FakeGateway['intercept'] {
  return (request) => (request.path.split('?')[0] === path ? reply : undefined);
}
