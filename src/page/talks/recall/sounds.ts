/** Short sounds that reward a remembered point. */

const VOLUME = 0.6;
const MOST_AT_ONCE = 4;

const SOUNDS = ['applause', 'cheer'] as const;
type Sound = (typeof SOUNDS)[number];

/** The one that has begun last comes last. */
const players = Array.from({ length: MOST_AT_ONCE }, createPlayer);
/** Addresses that could not be loaded, and are not tried again. */
const missing = new Set<string>();

function createPlayer(): HTMLAudioElement {
  const audio = new Audio();
  audio.volume = VOLUME;
  audio.preload = 'auto';
  audio.addEventListener('error', () => missing.add(audio.src));
  return audio;
}

const addressOf = (name: Sound) => new URL(`./sounds/${name}.wav`, document.baseURI).href;

/**
 * To be called within a click: a few seconds after it Safari lets only those play that were loaded then. The browser keeps
 * the sounds, so that the first one comes in time.
 */
export function primeSoundEffects(): void {
  const found = SOUNDS.map(addressOf).filter((address) => !missing.has(address));
  for (const [index, player] of players.entries()) {
    if (!player.paused) continue;
    if (found[index]) player.src = found[index];
    player.load();
  }
}

export function playSound(name: Sound): void {
  const address = addressOf(name);
  if (missing.has(address)) return;
  const player = players.shift()!;
  players.push(player);
  player.src = address;
  // Browsers refuse sounds before the first click.
  player.play().catch(() => {});
}
