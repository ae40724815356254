/** Whom a key belongs to: it must not reach another company when only the address of the service is changed. */
export function addressHost(address: string): string {
  const [host = ''] = address
    .trim()
    .replace(/^\w+:\/\//, '')
    .split(/[/?#]/, 1);
  return host.toLowerCase();
}
