/**
 * Simulations and animations are pages that a model wrote, and a document can steer what it writes. They run in frames
 * without an origin; this policy, ahead of everything in them, also keeps them off the network.
 */
const POLICY =
  "default-src 'none'; script-src 'unsafe-inline' 'unsafe-eval'; style-src 'unsafe-inline'; " +
  'img-src data: blob:; media-src data: blob:; font-src data:';

/** For a frame's `srcdoc`, where a doctype further down does no harm. */
export function withContentPolicy(html: string): string {
  return `<meta http-equiv="Content-Security-Policy" content="${POLICY}">${html}`;
}
