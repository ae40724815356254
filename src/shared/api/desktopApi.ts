/**
 * The one list of what the page can ask of the host. A group file holds the types of its channels; the desktop bridge,
 * the browser bridge and the host's handlers take their names and types from here. The page calls `db:getNodes` as
 * `desktopAPI.db.getNodes`.
 */
import type { AgentChannels } from './agents.ts';
import type { AiChannels } from './ai.ts';
import type { BuiltinChannels } from './builtin.ts';
import type { CasualChannels } from './casual.ts';
import type { CoverageChannels } from './coverage.ts';
import type { DbChannels } from './db.ts';
import type { EventChannel, EventMap, MermaidCheckResult } from './events.ts';
import type { ExamChannels } from './exam.ts';
import type { GoalChannels } from './goals.ts';
import type { InsightChannels } from './insight.ts';
import type { KbChannels } from './kb.ts';
import type { LearningChannels } from './learning.ts';
import type { PromptChannels } from './prompts.ts';
import type { RecallChannels } from './recall.ts';
import type { RecapChannels } from './recap.ts';
import type { ReviewChannels } from './review.ts';
import type { SettingsChannels } from './settings.ts';
import type { SpeechChannels } from './speech.ts';
import type { SystemChannels } from './system.ts';

export interface ChannelMap
  extends DbChannels,
    SettingsChannels,
    SystemChannels,
    BuiltinChannels,
    AiChannels,
    AgentChannels,
    PromptChannels,
    KbChannels,
    LearningChannels,
    ReviewChannels,
    CoverageChannels,
    RecallChannels,
    RecapChannels,
    CasualChannels,
    ExamChannels,
    InsightChannels,
    GoalChannels,
    SpeechChannels {}

export type Channel = keyof ChannelMap;

/** Whether it holds the path of a file, at whatever depth. */
type HoldsFile<T> = T extends string
  ? 'isFilePath' extends keyof T
    ? true
    : false
  : T extends readonly (infer Item)[]
    ? HoldsFile<Item>
    : T extends object
      ? { [K in keyof T]-?: HoldsFile<T[K]> }[keyof T]
      : false;

/** The channels that are given a file of this computer. */
export type FileChannel = {
  [C in Channel]: true extends HoldsFile<Parameters<ChannelMap[C]>[number]> ? C : never;
}[Channel];

/** A host handler: the channel's function, which may also answer later. */
export type ChannelHandler<C extends Channel> = (
  ...args: Parameters<ChannelMap[C]>
) => ReturnType<ChannelMap[C]> | Promise<ReturnType<ChannelMap[C]>>;

/** The handlers of every channel whose name begins with `Namespace` and a colon. */
export type ChannelGroup<Namespace extends string> = {
  [C in Extract<Channel, `${Namespace}:${string}`>]: ChannelHandler<C>;
};

/** Methods of the page that are not called as their channel is. */
const RENAMED = {
  images: { savePasted: 'image:savePasted', read: 'image:read' },
  recall: {
    coachOpen: 'recall:coach:open',
    coachRead: 'recall:coach:read',
    coachTurn: 'recall:coach:turn',
    coachFinish: 'recall:coach:finish',
    coachRestart: 'recall:coach:restart',
  },
  casual: { remove: 'casual:delete' },
  review: { remove: 'review:delete' },
  agents: { list: 'agent:list', create: 'agent:create', update: 'agent:update', remove: 'agent:remove' },
  goal: { remove: 'goal:delete', setSlots: 'slots:set' },
} as const satisfies Record<string, Record<string, Channel>>;

type Renamed = typeof RENAMED;

/** Channels that take as one object what their methods are given one after the other, by these names. */
const PACKED = {
  'kb:reorderDocuments': ['kbId', 'docIds'],
  'learning:getOrCreateCourse': ['kb_id', 'name'],
  'learning:renameLesson': ['lessonId', 'title'],
} as const satisfies { [C in Channel]?: readonly [string, string] };

type Packed = typeof PACKED;

type Unpacked<Whole, Names> = Names extends readonly [
  infer First extends keyof Whole,
  infer Second extends keyof Whole,
]
  ? undefined extends Whole[Second]
    ? [first: Whole[First], second?: Whole[Second]]
    : [first: Whole[First], second: Whole[Second]]
  : never;

type MethodArguments<C extends Channel> = C extends keyof Packed
  ? Unpacked<Parameters<ChannelMap[C]>[0], Packed[C]>
  : Parameters<ChannelMap[C]>;

const SUBSCRIPTIONS = {
  onTaskProgress: 'task:progress',
  onTaskComplete: 'task:complete',
  onTaskError: 'task:error',
  onTaskCreated: 'task:created',
  onMindmapListChanged: 'mindmap:list-changed',
  onMindmapNodesChanged: 'mindmap:nodes-changed',
  onSessionChanged: 'learning:session-changed',
  onCasualChanged: 'casual:changed',
  onKnowledgeChanged: 'kb:changed',
  onReviewChanged: 'review:changed',
  onScheduleChanged: 'schedule:changed',
  onFullScreenChanged: 'window:full-screen-changed',
} as const;

/** These stand beside the methods of their namespace. */
const OWN_SUBSCRIPTIONS = {
  mermaid: { onCheckRequest: 'mermaid:check-request' },
  asr: { onStreamResult: 'asr:stream:result', onStreamDied: 'asr:stream:died' },
} as const;

type Method<C extends Channel> = (...args: MethodArguments<C>) => Promise<ReturnType<ChannelMap[C]>>;

type Subscriptions<Names extends Record<string, EventChannel>> = {
  [S in keyof Names]: (listener: (payload: EventMap[Names[S]]) => void) => () => void;
};

type Namespace = Channel extends infer C ? (C extends `${infer N}:${string}` ? N : never) : never;

type Methods<N extends string> = {
  [C in Channel as C extends `${N}:${infer Verb}` ? Verb : never]: Method<C>;
};

export type DesktopApi = { [N in Namespace]: Methods<N> } & {
  [N in keyof Renamed]: {
    [M in keyof Renamed[N]]: Renamed[N][M] extends Channel ? Method<Renamed[N][M]> : never;
  };
} & Subscriptions<typeof SUBSCRIPTIONS> & {
    [N in keyof typeof OWN_SUBSCRIPTIONS]: Subscriptions<(typeof OWN_SUBSCRIPTIONS)[N]>;
  } & { mermaid: { sendCheckResult: (result: MermaidCheckResult) => void } };

/** What a bridge must offer to carry the list. */
interface ApiCarrier {
  invoke: (channel: string, args: unknown[]) => Promise<unknown>;
  subscribe: (channel: string, listener: (payload: never) => void) => () => void;
  send: (channel: string, payload: unknown) => void;
}

export function createDesktopApi(carrier: ApiCarrier): DesktopApi {
  const subscriptions = (names: Record<string, EventChannel>): Record<string, unknown> =>
    Object.fromEntries(
      Object.entries(names).map(([name, channel]) => [
        name,
        (listener: (payload: never) => void) => carrier.subscribe(channel, listener),
      ]),
    );
  const ownMembers: Record<string, Record<string, unknown>> = {
    mermaid: {
      ...subscriptions(OWN_SUBSCRIPTIONS.mermaid),
      sendCheckResult: (result: MermaidCheckResult) => carrier.send('mermaid:check-result', result),
    },
    asr: subscriptions(OWN_SUBSCRIPTIONS.asr),
  };
  return madeWhenUsed(subscriptions(SUBSCRIPTIONS), (namespace) => {
    const renamed: Record<string, Channel> = RENAMED[namespace as keyof Renamed] ?? {};
    return madeWhenUsed(ownMembers[namespace] ?? {}, (verb) => {
      const channel = renamed[verb] ?? `${namespace}:${verb}`;
      const names = PACKED[channel as keyof Packed];
      return (...args: unknown[]) => carrier.invoke(channel, names ? [packed(names, args)] : args);
    });
  }) as DesktopApi;
}

const packed = (names: readonly string[], args: readonly unknown[]) =>
  Object.fromEntries(names.map((name, place) => [name, args[place]]));

/** Types know every name, and no list of them exists at run time: what is asked for is made then, once. */
function madeWhenUsed(target: Record<string, unknown>, make: (name: string) => unknown): object {
  return new Proxy(target, {
    get(members, name) {
      // A promise that resolves with the object asks it for `then`.
      if (typeof name === 'symbol' || name === 'then') return undefined;
      members[name] ??= make(name);
      return members[name];
    },
    has: (_, name) => typeof name === 'string',
  });
}
