import type { MapChange } from '../records/mapChange.ts';
import type { Mindmap } from '../records/mindmap.ts';
import type { Task } from '../records/task.ts';

/** Every event that the host pushes, with its payload. */
export interface EventMap {
  'task:created': Task;
  'task:progress': { id: number; progress: number };
  /** With what the result has changed on its map, or with the map that was made of it. */
  'task:complete': { id: number; result: unknown; change?: MapChange; mindmap?: Mindmap };
  'task:error': { id: number; error: string };
  /** A map was made, renamed or deleted. */
  'mindmap:list-changed': null;
  /**
   * The nodes of a map have changed. With a version, a page that shows the map is up to date when it has that version;
   * with the change too, it can take it in without reading the map. `restructured`: nothing is where it was. `by_model`:
   * it is one of the steps that every page can take back.
   */
  'mindmap:nodes-changed': {
    mindmap_id: number;
    restructured?: boolean;
    version?: number;
    change?: MapChange;
    by_model?: boolean;
  };
  /** Something was said in a class, answered or taken back, or it was ended or opened again. */
  'learning:session-changed': { session_id: number };
  /** A casual chat was begun, gone on with, filed, renamed or deleted. */
  'casual:changed': { session_id: number; mindmap_id: number };
  /** A knowledge base was made or deleted, or its documents were. */
  'kb:changed': { kb_id: number };
  'review:changed': { card_id: number; rating: number };
  'schedule:changed': {
    course_id?: number;
    goal_id?: number;
    slots?: boolean;
    lesson_id?: number;
    lessons?: number;
  };
  'window:full-screen-changed': boolean;
  'mermaid:check-request': { id: number; code: string };
  /** `committed` stays as it is; `partial` may still change. Every page hears of every stream. */
  'asr:stream:result': { id: string; committed: string; partial: string };
  'asr:stream:died': { id: string; message: string };
}

export type EventChannel = keyof EventMap;

/** One event as it travels to a browser. */
export interface BroadcastEvent<C extends EventChannel = EventChannel> {
  channel: C;
  payload: EventMap[C];
}

/** The page's answer to `mermaid:check-request`, sent without waiting for a reply. */
export interface MermaidCheckResult {
  id: number;
  ok: boolean;
  error?: string;
}
