/** The built program, run without a window on a data folder and ports of its own. */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { freePort } from '../src/base/freePort.fixture.ts';
import { packBinary } from '../src/shared/api/binary.ts';
import type { Channel, ChannelMap } from '../src/shared/api/desktopApi.ts';

export interface RunningHost {
  url: string;
  dataFolder: string;
  pid: number;
  /** Calls a channel as a browser does; a failure of the host is thrown with its message. */
  invoke: <C extends Channel>(channel: C, ...args: unknown[]) => Promise<ReturnType<ChannelMap[C]>>;
  /** Takes away the console on which the host tells what it does. */
  closeConsole: () => void;
  /** Ends the host as a user does and returns its exit code; its own data folder goes with it. */
  stop: () => Promise<number | null>;
}

interface HostOptions {
  /** Kept after the end, so that a second host can go on with it. */
  dataFolder?: string;
  env?: Record<string, string>;
}

export async function startHost({ dataFolder, env }: HostOptions = {}): Promise<RunningHost> {
  const folder = dataFolder ?? mkdtempSync(join(tmpdir(), 'quorvantile-'));
  const port = await freePort();
  const host = spawn(process.execPath, ['dist/host/main.js'], {
    stdio: ['ignore', 'pipe', 'pipe'],
    env: {
      ...process.env,
      QUORVANTILE_DATA: folder,
      QUORVANTILE_HEADLESS: '1',
      QUORVANTILE_WEB_PORT: String(port),
      QUORVANTILE_WEB_TLS_PORT: String(port + 1),
      // Tests leave no key in the keyring of whoever runs them.
      DBUS_SESSION_BUS_ADDRESS: 'disabled:',
      ...env,
    },
  });
  host.stderr.on('data', (text) => process.stderr.write(text));
  await listening(host);
  const url = `http://localhost:${port}`;
  return {
    url,
    dataFolder: folder,
    pid: host.pid!,
    invoke: async (channel, ...args) => {
      const response = await fetch(`${url}/api/invoke`, {
        method: 'POST',
        body: JSON.stringify({ channel, args: packBinary(args) }),
      });
      const answer = await response.json();
      if (!answer.ok) throw new Error(answer.error);
      return answer.result;
    },
    closeConsole() {
      for (const output of [host.stdout, host.stderr]) output.destroy();
    },
    stop: async () => {
      if (host.exitCode === null) {
        host.kill('SIGTERM');
        await once(host, 'exit');
      }
      if (!dataFolder) rmSync(folder, { recursive: true, force: true });
      return host.exitCode;
    },
  };
}

async function listening(host: ChildProcess): Promise<void> {
  let output = '';
  for await (const chunk of host.stdout!.iterator({ destroyOnReturn: false })) {
    output += chunk;
    if (output.includes('is running')) {
      host.stdout!.resume();
      return;
    }
  }
  throw new Error(`The host ended before it was ready: ${output}`);
}
