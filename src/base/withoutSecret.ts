/** Shorter keys are placeholders for services that ask for none ("ollama"), and would be cut out of ordinary words. */
const SHORTEST_SECRET = 8;

/** For texts that come back from a service: some quote the key that they refuse. */
export function withoutSecret(text: string, secret: string): string {
  const quoted = secret.trim();
  return quoted.length < SHORTEST_SECRET ? text : text.replaceAll(quoted, '***');
}

/** The same for every text in a JSON reply. */
export function parseWithoutSecret(json: string, secret: string): unknown {
  return JSON.parse(json, (_, value) => (typeof value === 'string' ? withoutSecret(value, secret) : value));
}
