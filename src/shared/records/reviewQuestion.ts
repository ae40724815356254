/** Questions that a learner asks while he reviews, on a card or on a node of a map. Times are Unix seconds. */

/** A text that the learner hands in with a question. */
export interface ReviewMaterial {
  kind: 'file' | 'pasted';
  title: string;
  text: string;
}

/** A material as it is listed, without its text. */
export interface MaterialHead extends Pick<ReviewMaterial, 'kind' | 'title'> {
  id: number;
  chars: number;
}

export interface StoredMaterial extends MaterialHead {
  session_id: number;
  card_id: number | null;
  node_id: number | null;
  /** The question that has brought it. */
  message_id: number;
  created_at: number;
  /** Its talk is filed into the map: later questions don't carry it any more. */
  filed: boolean;
}

export interface ReviewMessage {
  id: number;
  /** One of the two tells what the message is about. */
  card_id: number | null;
  node_id: number | null;
  session_id: number | null;
  /** Who answers; null = the program's own tutor. */
  agent_id: number | null;
  role: 'user' | 'assistant';
  /** Markdown. */
  content: string;
  created_at: number;
  /** Names are empty when there is no such thing. */
  card_front: string;
  card_node_id: number | null;
  node_title: string;
  lesson_title: string;
  segment_title: string;
  course_name: string;
  mindmap_id: number | null;
  /** What came with a question, if anything. */
  materials?: MaterialHead[];
}

/** A node that the filing of a round has changed. */
export interface SyncChange {
  node_id: number;
  type: 'create' | 'update' | 'move';
  title: string;
}

export interface SyncResult {
  mindmap_id: number;
  mindmap_title: string;
  /** The model's account of what it has done. Markdown. */
  reply: string;
  counts: Record<SyncChange['type'], number>;
  /** Each node once. */
  changes: SyncChange[];
  /** False when the model came to no decision: the talks about this map wait for the next time. */
  filed: boolean;
  /** Why nothing was filed into this map, else empty. */
  failure: string;
  /** Subjects whose talks wait for the next time, since there are too many for one. */
  waiting: number;
  /** Materials that found no room beside the talks. */
  left_out: string[];
}

/** What has become of the questions of a round. */
export interface ReviewSync {
  /** One for each map. */
  results: SyncResult[];
  /** What belongs to no map. */
  skipped: { card_id: number | null; node_id: number | null; reason: string }[];
  /** Nothing was asked since the last time. */
  no_new_threads: boolean;
}
