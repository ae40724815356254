/** Who is speaking in a call, told from the microphone's level and from the words that are recognised. */

/** A peak from which on a sound counts as the user's voice. */
const VOICED_LEVEL = 0.02;
/** A pause of this length ends what the user says. */
export const TURN_END_MS = 2000;
/** Without new words a turn ends even in a noisy room. */
const TEXT_STALL_MS = 4000;
/** A shorter sound is no interruption. */
const BARGE_IN_HOLD_MS = 180;

/** Finds the turns in the growing text of a recognition. */
export class SpeechTurnTracker {
  #committed = '';
  #partial = '';
  /** How much of the committed text has been handed on. */
  #handed = 0;
  #changedAt = 0;
  #voicedAt = Number.NEGATIVE_INFINITY;

  push(committed: string, partial: string): void {
    if (committed === this.#committed && partial === this.#partial) return;
    this.#committed = committed;
    this.#partial = partial;
    this.#changedAt = performance.now();
    // A new stream begins its text anew.
    this.#handed = Math.min(this.#handed, committed.length);
  }

  hear(peak: number): void {
    if (peak >= VOICED_LEVEL) this.#voicedAt = performance.now();
  }

  quietMs(): number {
    return performance.now() - this.#voicedAt;
  }

  /** What is being said, in part still uncertain. */
  showing(): string {
    return (this.#committed.slice(this.#handed) + this.#partial).trim();
  }

  /** Hands on what was said, once it has ended; else an empty text. */
  due(): string {
    const unchangedMs = performance.now() - this.#changedAt;
    const hasEnded = Math.min(unchangedMs, this.quietMs()) >= TURN_END_MS || unchangedMs >= TEXT_STALL_MS;
    if (!hasEnded) return '';
    const turn = this.#committed.slice(this.#handed).trim();
    this.#handed = this.#committed.length;
    return turn;
  }
}

/** Notices when somebody talks over a reply, once each time that it is armed. */
export class BargeInDetector {
  #armed = false;
  #voicedMs = 0;

  arm(): void {
    this.#armed = true;
    this.#voicedMs = 0;
  }

  disarm(): void {
    this.#armed = false;
  }

  push(peak: number, ms: number): boolean {
    if (!this.#armed) return false;
    this.#voicedMs = peak >= VOICED_LEVEL ? this.#voicedMs + ms : 0;
    if (this.#voicedMs < BARGE_IN_HOLD_MS) return false;
    this.disarm();
    return true;
  }
}
