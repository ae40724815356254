/** The course of a call: the user speaks, pauses and is answered aloud, and can break into the answer at any time. */
import { batch, createSignal } from 'solid-js';
import { latest } from '../../ui/latest.ts';
import { cleanChannelError } from '../../ui/text.ts';
import { createAudioPlayer } from '../audioPlayer.ts';
import { readAloud, type Speech } from './speech.ts';
import { BargeInDetector, SpeechTurnTracker, TURN_END_MS } from './turns.ts';

const CHECK_EVERY_MS = 100;
/** So long the user must have been quiet before an answer begins; but a noisy room doesn't hold it up for ever. */
const QUIET_BEFORE_SPEAK_MS = 400;
const QUIET_WAIT_MAX_MS = 4000;
const MAX_REPLY_RESUMES = 2;

/** Who is at the other end. */
export interface CallPartner {
  /** Heard when the call begins; empty for nothing. */
  greeting?: () => string | Speech;
  /** Whose voice speaks. */
  agentId: () => number | null;
  /**
   * Takes what the user has said, and answers what to say to it: a Markdown text to be read aloud, or something that is
   * heard in a way of its own, such as a lecture. Fails with a message for the user.
   */
  reply: (text: string) => Promise<string | Speech>;
}

/** Paused by something outside the page, an answer waits for a press. */
type CallState = 'listening' | 'thinking' | 'speaking' | 'paused';

export function createTurnTaking(partner: CallPartner) {
  const [state, setState] = createSignal<CallState>('listening');
  const [hisLine, setHisLine] = createSignal('');
  const [aiLine, setAiLine] = createSignal('');
  const [error, setError] = createSignal('');
  const player = createAudioPlayer();
  const bargeIn = new BargeInDetector();
  let words = new SpeechTurnTracker();
  /** Said while it was the partner's turn. */
  let waiting = '';
  let speech: Speech | null = null;
  let cutOff: Speech | null = null;
  let resumptions = 0;
  /** Each turn ends the one before, whatever is still on its way for it. */
  const turn = latest();
  let checks: ReturnType<typeof setInterval> | undefined;

  player.watchOthers((paused) => {
    if (paused) bargeIn.disarm();
    else bargeIn.arm();
    setState(paused ? 'paused' : 'speaking');
  });

  function check(): void {
    const showing = words.showing();
    if (showing) setHisLine(showing);
    const said = words.due();
    waiting += said;
    if (state() !== 'listening') return;
    const isQuiet = !words.showing() && words.quietMs() >= TURN_END_MS;
    if (said || (waiting && isQuiet)) void respond();
    else if (isQuiet) goOn();
  }

  async function respond(): Promise<void> {
    const isCurrent = turn.begin();
    const said = waiting;
    waiting = '';
    cutOff = null;
    batch(() => {
      setHisLine(said);
      setState('thinking');
    });
    let reply: string | Speech;
    try {
      reply = await partner.reply(said);
    } catch (cause) {
      if (!isCurrent()) return;
      setError(cleanChannelError(cause, '这一句没能答上'));
      listen();
      return;
    }
    if (!isCurrent()) return;
    if (hisLine() === said) setHisLine('');
    setError('');
    say(reply, isCurrent);
  }

  function say(reply: string | Speech, isCurrent: () => boolean): void {
    resumptions = 0;
    if (!reply) listen();
    else if (typeof reply !== 'string') void speak(reply, isCurrent);
    else {
      setAiLine(reply);
      const voice = { agentId: partner.agentId(), player, onTrouble: setError };
      void speak(readAloud(reply, voice), isCurrent);
    }
  }

  async function speak(next: Speech, isCurrent: () => boolean): Promise<void> {
    const deadline = performance.now() + QUIET_WAIT_MAX_MS;
    while (isCurrent() && words.quietMs() < QUIET_BEFORE_SPEAK_MS && performance.now() < deadline) {
      await new Promise((resolve) => setTimeout(resolve, CHECK_EVERY_MS));
    }
    if (!isCurrent()) return;
    speech = next;
    setState('speaking');
    bargeIn.arm();
    await next.play();
    if (isCurrent()) listen();
  }

  function listen(): void {
    bargeIn.disarm();
    speech = null;
    setState('listening');
    if (waiting) void respond();
  }

  function interrupt(): void {
    turn.end();
    cutOff = speech;
    speech?.stop();
    setState('listening');
  }

  /** What broke into the answer was only a noise. */
  function goOn(): void {
    const rest = cutOff;
    cutOff = null;
    if (rest && resumptions++ < MAX_REPLY_RESUMES) void speak(rest, turn.begin());
  }

  return {
    state,
    /** What the user is saying, or has said and is waiting for an answer to. */
    hisLine,
    aiLine,
    error,
    setError,

    /** To be called by a click, without which browsers play no sound. */
    begin(): void {
      void player.unlock();
      words = new SpeechTurnTracker();
      batch(() => {
        setHisLine('');
        setAiLine('');
        setError('');
      });
    },
    /** From now on the user is heard. */
    listen(): void {
      checks = setInterval(check, CHECK_EVERY_MS);
      say(partner.greeting?.() ?? '', turn.begin());
    },
    hear(peak: number, ms: number): void {
      words.hear(peak);
      if (bargeIn.push(peak, ms)) interrupt();
    },
    /** Lets a paused answer go on. */
    resume(): void {
      bargeIn.arm();
      setState('speaking');
      void player.resume();
    },
    understand: (committed: string, partial: string) => words.push(committed, partial),
    end(): void {
      turn.end();
      clearInterval(checks);
      bargeIn.disarm();
      speech?.stop();
      speech = null;
      cutOff = null;
      waiting = '';
      player.dispose();
      setState('listening');
    },
  };
}
