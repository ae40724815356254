/** Ports for the servers that tests start. */
import { randomInt } from 'node:crypto';
import { once } from 'node:events';
import { createServer } from 'node:net';

/**
 * A port on which nobody listens, below those that the system gives to connections: one of these could be taken again
 * before the server of the test listens. Browsers refuse 10080.
 */
export async function freePort(): Promise<number> {
  for (;;) {
    const port = randomInt(11_000, 16_000);
    const probe = createServer();
    try {
      await once(probe.listen(port), 'listening');
      return port;
    } catch {
      // Somebody else has it; the next one will do.
    } finally {
      probe.close();
    }
  }
}
