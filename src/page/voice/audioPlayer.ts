/** Plays one sound at a time through one hidden audio element, and tells how each one ended. Nothing here throws. */
import { buildWav } from '../../shared/wav.ts';

/** "blocked": not heard to its end, because the browser wants a user gesture first, or because something ended it. */
export type PlayOutcome = 'played' | 'blocked' | 'failed';

interface PlayOptions {
  rate?: number;
  onStart?: () => void;
  /** Asked for another address when the sound could not be loaded or played. */
  recover?: () => Promise<string>;
}

export function createAudioPlayer() {
  let element: HTMLAudioElement | null = null;
  let silence = '';
  let rate = 1;
  let endCurrent: ((outcome: PlayOutcome) => void) | null = null;
  let paused = false;
  let tellOfOthers: (paused: boolean) => void = () => {};

  function audio(): HTMLAudioElement {
    if (!element) {
      element = document.createElement('audio');
      element.preload = 'auto';
      element.hidden = true;
      document.body.append(element);
    }
    return element;
  }

  /** A new source begins at the default rate. */
  function applyRate(): void {
    if (!element) return;
    element.defaultPlaybackRate = rate;
    element.playbackRate = rate;
  }

  function stop(): void {
    endCurrent?.('blocked');
    element?.pause();
  }

  function attempt(url: string, onStart?: () => void): Promise<PlayOutcome> {
    stop();
    const sound = audio();
    return new Promise((resolve) => {
      const listeners = new AbortController();
      const { signal } = listeners;
      const end = (outcome: PlayOutcome) => {
        if (endCurrent !== end) return;
        endCurrent = null;
        listeners.abort();
        resolve(outcome);
      };
      endCurrent = end;
      paused = false;
      const followOthers = () => {
        if (sound.paused === paused || sound.ended) return;
        paused = sound.paused;
        tellOfOthers(paused);
      };
      sound.addEventListener('pause', followOthers, { signal });
      sound.addEventListener('play', followOthers, { signal });
      sound.addEventListener('ended', () => end('played'), { signal });
      sound.addEventListener('loadedmetadata', applyRate, { signal });
      sound.addEventListener(
        'error',
        () => sound.error?.code !== MediaError.MEDIA_ERR_ABORTED && end('failed'),
        { signal },
      );
      sound.src = url;
      applyRate();
      sound.play().then(onStart, (error) => end(isRefusal(error) ? 'blocked' : 'failed'));
    });
  }

  return {
    /**
     * Browsers refuse sound that no click has started. Called within a click, this plays a moment of silence, after which
     * the same element may play at any time.
     */
    async unlock(): Promise<boolean> {
      if (endCurrent) return true;
      const sound = audio();
      silence ||= URL.createObjectURL(new Blob([buildSilentWav()], { type: 'audio/wav' }));
      sound.src = silence;
      const started = await starts(sound);
      if (started && sound.src === silence) {
        sound.pause();
        sound.currentTime = 0;
      }
      return started;
    },

    async play(url: string, options: PlayOptions = {}): Promise<PlayOutcome> {
      rate = options.rate ?? rate;
      const outcome = await attempt(url, options.onStart);
      if (outcome !== 'failed' || !options.recover || !url) return outcome;
      const fresh = await options.recover().catch(() => '');
      return fresh && fresh !== url ? attempt(fresh, options.onStart) : 'failed';
    },

    /** The sound stays the current one. */
    pause(): void {
      paused = true;
      element?.pause();
    },
    async resume(): Promise<boolean> {
      paused = false;
      return endCurrent !== null && starts(audio());
    },
    /** Tells when something outside the page pauses a sound, or lets it go on: a phone call, the button of a headset. */
    watchOthers(tell: (paused: boolean) => void): void {
      tellOfOthers = tell;
    },
    stop,
    setRate(next: number): void {
      rate = next;
      applyRate();
    },
    getRate: () => rate,
    hasCurrent: () => endCurrent !== null,
    dispose(): void {
      stop();
      element?.remove();
      element = null;
    },
  };
}

export type AudioPlayer = ReturnType<typeof createAudioPlayer>;

/** Refused for want of a gesture, or paused before it had begun. */
function isRefusal(error: unknown): boolean {
  return ['AbortError', 'NotAllowedError'].includes((error as Error | null)?.name ?? '');
}

function starts(sound: HTMLAudioElement): Promise<boolean> {
  return sound.play().then(
    () => true,
    () => false,
  );
}

export function buildSilentWav(): Uint8Array<ArrayBuffer> {
  const format = { sampleRate: 8000, channels: 1, bitsPerSample: 16 };
  return buildWav(new Uint8Array(0.05 * format.sampleRate * 2), format);
}
