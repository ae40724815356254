/** The database holds whole Unix seconds; records carry ISO-8601 text. */
export function nowUnixSeconds(): number {
  return Math.floor(Date.now() / 1000);
}

/** One damaged row must not hide all others: what is no time becomes the first one. */
export function unixSecondsToIso(seconds: number): string {
  const time = new Date(seconds * 1000);
  return (Number.isNaN(time.getTime()) ? new Date(0) : time).toISOString();
}

export function isoToUnixSeconds(iso: string): number {
  return Math.floor(Date.parse(iso) / 1000);
}
