/** The recap of a map: its whole tree put in order by a model, round after round. */

/** From this level on nodes are hard to find. */
export const RECAP_DEEP_LEVEL = 5;
/** A parent with more children lacks a level between. */
export const RECAP_FAN_OUT_LIMIT = 7;

export interface RecapEstimate {
  nodeCount: number;
  rootCount: number;
  maxLevel: number;
  /** Nodes at `RECAP_DEEP_LEVEL` or deeper. */
  deepNodes: number;
  changesPerRound: number;
  maxRounds: number;
}

/** As the model writes it: a node's id, or the key of a group. */
export type RecapReference = number | string;

/** What one round wants to change. */
export interface RecapPlan {
  /** From 0. */
  round: number;
  new_groups: { key: string; title: string; under: RecapReference; reason: string }[];
  moves: { node_id: number; to_parent: RecapReference; reason: string }[];
  orders: { under: RecapReference; sequence: RecapReference[]; reason: string }[];
  /** Only reported. */
  duplicates: { keep_id: number; dup_ids: number[]; reason: string }[];
  gaps: { title: string; why: string; under: RecapReference }[];
}

export interface RecapShape {
  roots: number;
  max_level: number;
  /** Nodes at `RECAP_DEEP_LEVEL` or deeper. */
  deep_nodes: number;
  /** Nodes with more children than a level should have. */
  wide_nodes: number;
}

export interface RecapOutcome extends RecapShape {
  source_nodes: number;
  new_groups: number;
  total_nodes: number;
  moves_applied: number;
  /** Parents whose children stand in another order than before. */
  orders_applied: number;
  /** Changes that had no place on the map. */
  dropped: number;
}

/** A point that the map lacks. */
export interface RecapGap {
  title: string;
  why: string;
  round: number;
  /** Where it belongs; null when that can't be told. */
  parent_id: number | null;
}

export interface RecapReport {
  mindmap_id: number;
  mindmap_title: string;
  /** Unix seconds. */
  generated_at: number;
  estimate: RecapEstimate;
  /** Rounds that were asked for. */
  calls: number;
  rounds: RecapPlan[];
  failed_rounds: { round: number; error: string }[];
  stopped_by: 'fewer_than_cap' | 'failed' | 'max_rounds';
  /** Null when nothing was written. */
  apply: {
    mindmap_id: number;
    /** The map's version since then. */
    version: number;
    mindmap_title: string;
    before: RecapShape;
    after: RecapOutcome;
    /** One for each change that had no place. */
    warnings: string[];
    gaps: RecapGap[];
    /** How many cards the map has. */
    flashcards: number;
  } | null;
  /** Why nothing was written; empty when there was nothing to write. */
  apply_error: string;
}
