/** A line between a browser and the host: counts what it carries, and can be as slow as a phone's. */
import { once } from 'node:events';
import { type AddressInfo, connect, createServer, type Socket } from 'node:net';

interface Speed {
  bytesPerSecond: number;
  /** From one end to the other. */
  delayMs: number;
}

/** What developers call slow 4G. */
export const SLOW_4G: Speed = { bytesPerSecond: 1_600_000 / 8, delayMs: 75 };

/** A phone at the other end of the flat. */
export const WEAK_WIFI: Speed = { bytesPerSecond: 10_000_000 / 8, delayMs: 20 };

export async function openLine(hostUrl: string, speed?: Speed) {
  let received = 0;
  /** All connections share one way to the browser. */
  let freeAt = 0;
  const sockets = new Set<Socket>();

  function carry(from: Socket, to: Socket): void {
    from.on('data', (data) => {
      if (!speed) {
        to.write(data);
        return;
      }
      const now = performance.now();
      freeAt = Math.max(freeAt, now) + (data.length / speed.bytesPerSecond) * 1000;
      setTimeout(() => to.writable && to.write(data), freeAt - now + speed.delayMs);
      // Whoever sends must wait as long as the data takes.
      from.pause();
      setTimeout(() => from.resume(), freeAt - now);
    });
    from.on('close', () =>
      setTimeout(() => to.end(), speed ? freeAt - performance.now() + speed.delayMs : 0),
    );
    from.on('error', () => {});
  }

  const server = createServer((browser) => {
    const host = connect(Number(new URL(hostUrl).port), 'localhost');
    sockets.add(browser).add(host);
    host.on('data', (data) => {
      received += data.length;
    });
    carry(host, browser);
    carry(browser, host);
  });
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');

  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    /** Bytes that have come to the browser so far. */
    received: () => received,
    async close() {
      for (const socket of sockets) socket.destroy();
      server.close();
      await once(server, 'close');
    },
  };
}
