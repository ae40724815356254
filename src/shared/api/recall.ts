import type {
  NodeRecallStatus,
  RecallAttempt,
  RecallDueItem,
  RecallEnd,
  RecallProgress,
  RecallSession,
  RecallStats,
} from '../records/recall.ts';

export interface RecallChannels {
  /** Goes on with the recall of the node that is under way, if there is one: then with its own agent. */
  'recall:coach:open': (nodeId: number, agentId?: number | null) => RecallSession;
  /** A recall as it is now, also when it has ended; null when it was dropped. */
  'recall:coach:read': (sessionId: number) => RecallSession | null;
  'recall:coach:turn': (sessionId: number, answer: string) => RecallProgress;
  /** Tells the learner what he has not recalled, and grades him. `feedback` and `settled` are what he is told now. */
  'recall:coach:finish': (sessionId: number) => RecallEnd;
  /** Drops a recall with all its scores, so that the next one of its node begins anew. */
  'recall:coach:restart': (sessionId: number) => true;
  /** The nodes of a map that were ever recalled. */
  'recall:status': (mindmapId: number) => NodeRecallStatus[];
  /** Newest first: 20, if not told otherwise, and never more than 100. */
  'recall:history': (nodeId: number, limit?: number) => RecallAttempt[];
  /** Those without a time first, then the longest overdue: 200, if not told otherwise, and never more than 500. */
  'recall:listDue': (filter?: { limit?: number; node_id?: number | null }) => RecallDueItem[];
  'recall:stats': () => RecallStats;
}
