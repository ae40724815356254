/** The database holds whole Unix seconds; records carry ISO-8601 text. */
export function nowUnixSeconds(): number {
  return Math.floor(Date.now() / 1000);
}

export function unixSecondsToIso(seconds: number): string {
  return new Date(seconds * 1000).toISOString();
}

export function isoToUnixSeconds(iso: string): number {
  return Math.floor(Date.parse(iso) / 1000);
}
