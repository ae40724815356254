/** Casual chat: free talk about a map, without a course, a goal or a quiz. */
import type { NodeChange } from './learning.ts';

export interface CasualMessage {
  role: 'user' | 'assistant';
  /** Markdown. */
  content: string;
  /** Unix seconds. */
  at?: number;
  /** What the model called the chat in this answer. */
  sessionTitle?: string;
  /** The outline of the map that the chat takes as its memory: on its first answer. */
  mindmapSnapshot?: string;
  llmLogId?: number | null;
}

/** A chat in the list of its map. */
export interface CasualSessionEntry {
  id: number;
  mindmap_id: number;
  /** Empty until the model or the learner has named it. */
  title: string;
  /** "closed" = everything that was said is filed into the map. */
  status: 'active' | 'closed';
  created_at: string;
  updated_at: string;
}

export interface CasualSession extends CasualSessionEntry {
  messages: CasualMessage[];
  /** What the learner has said last, until its answer stands among the messages. */
  unanswered: UnansweredWords | null;
  /** What has come of the last filing, until the talk goes on. */
  filed: CasualFiled | null;
  /** How many messages, from the first one, are filed into the map. */
  wrapup_count: number;
  /** Who answers; null = the program's own companion. */
  agent_id: number | null;
  /** The lesson that goes along with the chat. */
  lesson_id: number | null;
  /** Empty without a lesson. */
  lesson_title: string;
}

export interface UnansweredWords {
  text: string;
  /** Why there will be no answer. Null while the companion thinks. */
  failure: string | null;
}

export interface CasualFiled {
  changes: Pick<NodeChange, 'type' | 'nodeId' | 'title'>[];
  /** How many messages were looked at. */
  pending: number;
  /** Of the map since then. */
  version: number;
  /** Why nothing was filed, else empty. */
  failure: string;
}

/** A chat as a page shows it. */
export interface OpenCasualSession extends CasualSession {
  /** What was said in it is being filed now. */
  isFiling: boolean;
}

export interface CasualTurn {
  reply: CasualMessage;
  session: CasualSession;
}

/** What has become of the messages that were not filed yet. */
export interface CasualFiling {
  session: CasualSession;
  appliedNodeChanges: NodeChange[];
  /** How many there were. */
  pendingMessages: number;
}
