/** Ports for the servers that tests start. */
import { randomInt } from 'node:crypto';
import { once } from 'node:events';
import { createServer } from 'node:net';

/**
 * A port on which nobody listens, nor on the next one, which the server of the program takes for HTTPS. Both lie below
 * those that the system gives to connections: one of these could be taken again before the server of the test listens.
 * Browsers refuse 10080.
 */
export async function freePort(): Promise<number> {
  for (;;) {
    const port = randomInt(11_000, 16_000);
    const probes = [port, port + 1].map((each) => createServer().listen(each));
    try {
      await Promise.all(probes.map((probe) => once(probe, 'listening')));
      return port;
    } catch {
      // Somebody else has one; the next two will do.
    } finally {
      for (const probe of probes) probe.close();
    }
  }
}
