/**
 * The one list of what the page can ask of the host. A group file holds the types of its channels and the names under
 * which the page calls them; the desktop bridge, the browser bridge and the host's handlers take their types from here.
 */
import { type AgentChannels, agents } from './agents.ts';
import { type AiChannels, ai } from './ai.ts';
import { type BuiltinChannels, builtin, update } from './builtin.ts';
import { type DbChannels, db } from './db.ts';
import type { EventChannel, EventMap, MermaidCheckResult } from './events.ts';
import { type PromptChannels, prompts } from './prompts.ts';
import { type SettingsChannels, settings } from './settings.ts';
import { images, type SystemChannels, web, window } from './system.ts';

export interface ChannelMap
  extends DbChannels,
    SettingsChannels,
    SystemChannels,
    BuiltinChannels,
    AiChannels,
    AgentChannels,
    PromptChannels {}

export type Channel = keyof ChannelMap;

/** A host handler: the channel's function, which may also answer later. */
export type ChannelHandler<C extends Channel> = (
  ...args: Parameters<ChannelMap[C]>
) => ReturnType<ChannelMap[C]> | Promise<ReturnType<ChannelMap[C]>>;

/** The handlers of every channel whose name begins with `Namespace` and a colon. */
export type ChannelGroup<Namespace extends string> = {
  [C in Extract<Channel, `${Namespace}:${string}`>]: ChannelHandler<C>;
};

const NAMESPACES = { db, settings, builtin, update, ai, images, agents, prompts, window, web };

const SUBSCRIPTIONS = {
  onTaskProgress: 'task:progress',
  onTaskComplete: 'task:complete',
  onTaskError: 'task:error',
  onTaskCreated: 'task:created',
  onMindmapListChanged: 'mindmap:list-changed',
  onMindmapNodesChanged: 'mindmap:nodes-changed',
  onReviewChanged: 'review:changed',
  onScheduleChanged: 'schedule:changed',
  onFullScreenChanged: 'window:full-screen-changed',
} as const;

type Method<C> = C extends Channel
  ? (...args: Parameters<ChannelMap[C]>) => Promise<ReturnType<ChannelMap[C]>>
  : never;

type Subscription<E extends EventChannel> = (listener: (payload: EventMap[E]) => void) => () => void;

export type DesktopApi = {
  [N in keyof typeof NAMESPACES]: { [M in keyof (typeof NAMESPACES)[N]]: Method<(typeof NAMESPACES)[N][M]> };
} & { [S in keyof typeof SUBSCRIPTIONS]: Subscription<(typeof SUBSCRIPTIONS)[S]> } & {
  mermaid: {
    onCheckRequest: Subscription<'mermaid:check-request'>;
    sendCheckResult: (result: MermaidCheckResult) => void;
  };
};

/** What a bridge must offer to carry the list. */
interface ApiCarrier {
  invoke: (channel: string, args: unknown[]) => Promise<unknown>;
  subscribe: (channel: string, listener: (payload: never) => void) => () => void;
  send: (channel: string, payload: unknown) => void;
}

export function createDesktopApi(carrier: ApiCarrier): DesktopApi {
  const api: Record<string, unknown> = {};
  for (const [namespace, methods] of Object.entries(NAMESPACES)) {
    api[namespace] = Object.fromEntries(
      Object.entries(methods).map(([name, channel]) => [
        name,
        (...args: unknown[]) => carrier.invoke(channel, args),
      ]),
    );
  }
  for (const [name, channel] of Object.entries(SUBSCRIPTIONS)) {
    api[name] = (listener: (payload: never) => void) => carrier.subscribe(channel, listener);
  }
  api.mermaid = {
    onCheckRequest: (listener: (payload: never) => void) =>
      carrier.subscribe('mermaid:check-request', listener),
    sendCheckResult: (result: MermaidCheckResult) => carrier.send('mermaid:check-result', result),
  };
  return api as DesktopApi;
}
