/*
 * Keeps what a learner answered when recalling a node, with its rating and the findings about the
 * node's content and children. The findings are stored as JSON text. On reading, they are reduced
 * to lists of the expected shape, so callers needn't check them again.
 */
import { isRecord, textOrNumber } from '../../shared/looseValues.ts';
import type { RecallAspect, RecallAttempt } from '../../shared/records/recall.ts';
import { getDatabase } from '../index.ts';
import { parseRecord } from '../storedJson.ts';
import { nowUnixSeconds } from '../time.ts';
import { insertRow } from '../writeRows.ts';

/**
 * Holds for each list by itself, and only on reading; the stored text isn't cut.
 */
const MOST_ENTRIES = 20;

/**
 * As the database gives it, with both findings still JSON text.
 */
type AttemptRow = Omit<RecallAttempt, 'content' | 'children' | 'next_review'> & {
  content: string;
  children: string;
};

export function insertRecallAttempt(
  attempt: Pick<RecallAttempt, 'answer' | 'rating' | 'content' | 'children'> & {
    node_id: number;
    mindmap_id: number;
  },
): number {
  return insertRow('recall_attempts', {
    ...attempt,
    content: JSON.stringify(attempt.content),
    children: JSON.stringify(attempt.children),
    created_at: nowUnixSeconds(),
  });
}

/** Newest first. */
export function listRecallAttempts(nodeId: number, limit: number): RecallAttempt[] {
  // Attempts outlive their node here: the left join gives them an empty title.
  const rows = getDatabase()
    .prepare(
      `SELECT a.id, a.node_id, COALESCE(n.title, '') AS title, a.answer, a.rating, a.content, a.children,
         a.thread, a.created_at
       FROM recall_attempts a LEFT JOIN nodes n ON n.id = a.node_id
       WHERE a.node_id = ? ORDER BY a.id DESC LIMIT ?`,
    )
    .all(nodeId, limit);
  return (rows as AttemptRow[]).map((row) => ({
    ...row,
    content: parseAspect(row.content),
    children: parseAspect(row.children),
    next_review: null,
  }));
}

/**
 * A key that is missing or holds no array becomes an empty list.
 */
function parseAspect(json: string): RecallAspect {
  const { recalled, missed, wrong } = parseRecord(json);
  return { recalled: cleanTexts(recalled), missed: cleanTexts(missed), wrong: cleanMistakes(wrong) };
}

const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

function cleanTexts(value: unknown): string[] {
  // Empty texts go before the cut, so they take no place among the 20.
  return listOf(value).map(textOrNumber).filter(Boolean).slice(0, MOST_ENTRIES);
}

/**
 * A mistake counts only with both sides: one with an empty correction is dropped.
 */
function cleanMistakes(value: unknown): RecallAspect['wrong'] {
  return listOf(value)
    .filter(isRecord)
    .map((item) => ({ said: textOrNumber(item.said), correct: textOrNumber(item.correct) }))
    .filter(({ said, correct }) => said && correct)
    .slice(0, MOST_ENTRIES);
}
