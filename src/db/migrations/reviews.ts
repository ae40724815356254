/*
 * Turns older review tables into the current shape. Messages without a thread are grouped into
 * threads first, and afterwards the three review tables are made to accept questions about a node.
 * Both steps look at the stored data or columns before they write, so a second run changes
 * nothing.
 */
import type { Database } from 'better-sqlite3';
import { log } from '../../shared/log.ts';
import { columnsOf } from './catalogue.ts';
import { addMissingColumns, rebuildTable } from './tables.ts';

interface Thread {
  card_id: number | null;
  day: string;
  started_at: number;
  course_id: number | null;
  segment_id: number | null;
}

/** Review messages from before threads existed: what was asked about one card on one day becomes one thread. */
export function openLegacyThreads(database: Database): void {
  const isEmpty = (table: string) => database.prepare(`SELECT 1 FROM ${table} LIMIT 1`).get() === undefined;
  // An existing thread means that this has run or isn't needed.
  if (!isEmpty('review_sessions') || isEmpty('review_messages')) return;

  const day = `date(created_at, 'unixepoch', 'localtime')`;
  const threads = database
    .prepare(
      `SELECT card_id, ${day} AS day, MIN(created_at) AS started_at, MIN(course_id) AS course_id,
         MIN(segment_id) AS segment_id
       FROM review_messages GROUP BY card_id, ${day} ORDER BY card_id, ${day}`,
    )
    .all() as Thread[];
  // The first message's time also serves as round_id. The lesson session stays null when the card
  // is gone or there is none.
  const open = database.prepare(
    `INSERT INTO review_sessions (card_id, round_id, started_at, course_id, segment_id, lesson_session_id)
     VALUES (@card_id, @started_at, @started_at, @course_id, @segment_id,
       (SELECT session_id FROM flashcards WHERE id = @card_id))`,
  );
  // IS also matches null, so messages without a card join their thread. With = they would stay
  // outside.
  const join = database.prepare(
    `UPDATE review_messages SET session_id = ? WHERE card_id IS ? AND ${day} = ?`,
  );
  // All or nothing: a half-done run would leave threads behind, and the check above would then
  // skip the remaining messages for good.
  database.transaction(() => {
    for (const thread of threads) {
      const { lastInsertRowid } = open.run(thread);
      join.run(lastInsertRowid, thread.card_id, thread.day);
    }
  })();
  log.info(`[DB] Migration: created ${threads.length} review_sessions from legacy review_messages`);
}

/** Questions can be about a card or about a node. */
export function migrateReviewSubject(database: Database): void {
  for (const table of ['review_sessions', 'review_messages', 'review_materials'] as const) {
    // SQLite can't lift NOT NULL from a column in place, hence the rebuild, which brings node_id
    // along.
    if (columnsOf(database, table).some(({ name, notnull }) => name === 'card_id' && notnull)) {
      rebuildTable(database, table);
      log.info(`[DB] Migration: rebuilt ${table} with nullable card_id and node_id`);
    } else {
      addMissingColumns(database, table, ['node_id']);
    }
  }
}
