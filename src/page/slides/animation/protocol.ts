/** How the page and an animation's frame talk: the page tells the time, the frame whether it can be driven. */
import bridge from './frameBridge.js?raw';

const MARKER = 'qo-anim-bridge';

/** Puts the frame's side of the talk into an animation, ahead of its own scripts. */
export function injectAnimBridge(html: string): string {
  if (html.includes(MARKER)) return html;
  const script = `<script>${bridge}</script>`;
  const head = /<head(?:\s[^<>]*)?>/i.exec(html);
  const at = head ? head.index + head[0].length : Math.max(0, html.search(/<body[\s>]/i));
  return html.slice(0, at) + script + html.slice(at);
}

export function animTimeMessage(seconds: number) {
  return { __qo: 'qo-anim-time', t: seconds };
}

type AnimFrameMessage = { kind: 'ready'; duration: number } | { kind: 'broken' };

/** Null for a message that is none of ours. */
export function parseAnimFrameMessage(data: unknown): AnimFrameMessage | null {
  const { __qo, duration } = (data ?? {}) as { __qo?: unknown; duration?: unknown };
  if (__qo !== 'qo-anim-ready' && __qo !== 'qo-anim-broken') return null;
  const isLength = typeof duration === 'number' && Number.isFinite(duration) && duration > 0;
  return __qo === 'qo-anim-ready' && isLength ? { kind: 'ready', duration } : { kind: 'broken' };
}
