/** Short sounds that reward a remembered point. */

const VOLUME = 0.6;
const MOST_AT_ONCE = 4;

const SOUNDS = ['applause', 'cheer'] as const;
type Sound = (typeof SOUNDS)[number];

/** Oldest first. */
const playing: HTMLAudioElement[] = [];
/** These could not be loaded, and are not tried again. */
const missing = new Set<Sound>();

function load(name: Sound): HTMLAudioElement {
  const audio = new Audio(new URL(`./sounds/${name}.wav`, document.baseURI).href);
  audio.volume = VOLUME;
  audio.addEventListener('error', () => missing.add(name));
  return audio;
}

/** So that the first one comes in time; the browser keeps it. */
export function primeSoundEffects(): void {
  for (const name of SOUNDS) {
    if (missing.has(name)) continue;
    const audio = load(name);
    audio.preload = 'auto';
    audio.load();
  }
}

export function playSound(name: Sound): void {
  if (missing.has(name)) return;
  if (playing.length === MOST_AT_ONCE) playing.shift()!.pause();
  const audio = load(name);
  const forget = () => {
    const place = playing.indexOf(audio);
    if (place >= 0) playing.splice(place, 1);
  };
  playing.push(audio);
  audio.addEventListener('ended', forget);
  // Browsers refuse sounds before the first click.
  audio.play().catch(forget);
}
