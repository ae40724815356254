import type { ChatMessage } from '../src/shared/records/prompt.ts';

/** What the fake model says to one kind of prompt. */
export interface Answer {
  /** Tells by the beginning of the last user message whether this one is meant. */
  fits: RegExp;
  answer: (prompt: string, messages: ChatMessage[]) => unknown;
}
