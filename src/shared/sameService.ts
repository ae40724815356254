import { LOCAL_NAME } from './localName.ts';

/** Only addresses that can be read in one way. */
const PLAIN_ADDRESS = /^\s*(https?):\/\/([\w.-]+|\[[\da-f:]+\])((?::\d+)?)(?=[/?#]|\s*$)/;
const PRIVATE_NUMBER =
  /^(?:10|127|169\.254|172\.(?:1[6-9]|2\d|3[01])|192\.168)(?:\.\d+)+$|^\[(?:::1\]|f[cd]|fe[89ab])/;

/**
 * Whether a key that was entered for one address may go to another: never to another company, and in the clear only where
 * it went so before, or through the own network.
 */
export function isSameService(entered: string, address: string): boolean {
  const from = PLAIN_ADDRESS.exec(entered.toLowerCase());
  const to = PLAIN_ADDRESS.exec(address.toLowerCase());
  if (!from || !to) return entered.trim() === address.trim();
  const [, scheme, host = '', port] = to;
  if (host !== from[2] || port !== from[3]) return false;
  return scheme === 'https' || scheme === from[1] || isInOwnNetwork(host);
}

export function isInOwnNetwork(host: string): boolean {
  return LOCAL_NAME.test(host) || PRIVATE_NUMBER.test(host);
}
