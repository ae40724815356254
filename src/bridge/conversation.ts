/** The page's half of its talk with the host, whatever carries it: calls that await their answers, and events. */
import { packBinary } from '../shared/api/binary.ts';
import type { HostAnswer, HostMessage, PageMessage } from '../shared/api/messages.ts';
import { BROKEN } from './line.ts';

type Listener = (payload: never) => void;

interface Waiting {
  resolve: (result: unknown) => void;
  reject: (error: Error) => void;
}

/** Brings a text to the host; the id is that of the call in it. */
type Say = (text: string, id?: number) => void | Promise<void>;

export type Conversation = ReturnType<typeof createConversation>;

export function createConversation(say: Say, hostAddress: string) {
  const waiting = new Map<number, Waiting>();
  const listeners = new Map<string, Set<Listener>>();
  let lastId = 0;

  const tell = (message: PageMessage) => say(JSON.stringify(packBinary(message)), message.id);

  /** Long answers are fetched from the host's address. */
  async function resultOf(answer: HostAnswer): Promise<unknown> {
    if ('error' in answer) throw new Error(answer.error);
    if (!('resultAt' in answer)) return answer.result;
    try {
      return await (await fetch(new URL(answer.resultAt, hostAddress))).json();
    } catch {
      throw new Error(BROKEN);
    }
  }

  function emit(channel: string, payload: unknown): void {
    for (const listener of [...(listeners.get(channel) ?? [])]) {
      try {
        listener(payload as never);
      } catch (error) {
        console.error(`[Web] event listener error on ${channel}:`, error);
      }
    }
  }

  return {
    invoke(channel: string, args: unknown[]): Promise<unknown> {
      const id = ++lastId;
      return new Promise((resolve, reject) => {
        waiting.set(id, { resolve, reject });
        Promise.resolve(tell({ id, channel, args })).catch(reject);
      });
    },

    send(channel: string, payload: unknown): void {
      tell({ channel, args: [payload] });
    },

    /** A listener counts once for a channel, however often it subscribes. */
    subscribe(channel: string, listener: Listener): () => void {
      const subscribed = listeners.get(channel) ?? new Set();
      listeners.set(channel, subscribed.add(listener));
      return () => {
        subscribed.delete(listener);
      };
    },

    emit,
    resultOf,

    hear(message: HostMessage): void {
      if ('channel' in message) {
        emit(message.channel, message.payload);
        return;
      }
      const call = waiting.get(message.id);
      waiting.delete(message.id);
      if (call) resultOf(message).then(call.resolve, call.reject);
    },

    /** Every call that still waits will get no answer. */
    breakOff(reason: string): void {
      for (const { reject } of waiting.values()) reject(new Error(reason));
      waiting.clear();
    },
  };
}
