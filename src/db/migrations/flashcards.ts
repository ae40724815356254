import type { Database } from 'better-sqlite3';
import { log } from '../../shared/log.ts';
import { columnsOf, hasColumn } from './catalogue.ts';
import { addMissingColumns, rebuildTable } from './tables.ts';

/** The session in which a card was made. */
export function migrateCardSessions(database: Database): void {
  database.transaction(() => {
    const message = 'added session_id to flashcards + backfilled from sessions';
    if (!addMissingColumns(database, 'flashcards', ['session_id'], message)) return;
    // Descending order puts unfinished sessions, which have no end, last.
    database.exec(`
      UPDATE flashcards SET session_id = (
        SELECT id FROM learning_sessions
        WHERE course_id = flashcards.course_id AND current_segment_id = flashcards.segment_id
        ORDER BY completed_at DESC, id DESC LIMIT 1
      )`);
  })();
}

/** An older yes-or-no column becomes the lowest of four degrees. */
export function migrateCardImportance(database: Database): void {
  database.transaction(() => {
    const added = addMissingColumns(
      database,
      'flashcards',
      ['importance'],
      'added importance (0-3) to flashcards',
    );
    if (!hasColumn(database, 'flashcards', 'unimportant')) return;
    database.exec(`
      UPDATE flashcards SET importance = 0 WHERE unimportant = 1;
      ALTER TABLE flashcards DROP COLUMN unimportant;`);
    if (!added) log.info('[DB] Migration: dropped leftover unimportant column');
  })();
}

/** Cards can be made for a node that no course stands behind. */
export function migrateFlashcardsNullable(database: Database): void {
  const required = columnsOf(database, 'flashcards').some(
    ({ name, notnull }) => notnull && (name === 'course_id' || name === 'segment_id'),
  );
  if (!required) return;
  rebuildTable(database, 'flashcards');
  log.info('[DB] Migration: rebuilt flashcards with nullable course_id/segment_id');
}

/** Only what the learner collects is reviewed; once, this took the cards of earlier versions out of review too. */
export function migrateFlashcardsCollected(database: Database): void {
  const marker = 'flashcards_collected_backfilled_v2';
  const done = database.prepare('SELECT 1 FROM app_settings WHERE key = ?').get(marker) !== undefined;
  database.transaction(() => {
    if (!hasColumn(database, 'flashcards', 'collected')) {
      addMissingColumns(database, 'flashcards', ['collected']);
    } else if (!done) {
      const { changes } = database.prepare('UPDATE flashcards SET collected = 0 WHERE collected = 1').run();
      log.info(`[DB] Migration: 存量闪卡改按未收藏算，翻回 ${changes} 张`);
    }
    if (!done) database.prepare('INSERT INTO app_settings (key, value) VALUES (?, ?)').run(marker, '1');
  })();
  log.info('[DB] Migration: flashcards.collected 就位（默认未收藏，存量卡也要重新收进复习）');
}
