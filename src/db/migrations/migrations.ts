/**
 * Brings a file of any earlier version up to the schema, right after the schema script has created what was missing
 * altogether. Every step looks at the file itself and writes nothing when its change is in place, since another program may
 * hold the file. Columns that need nothing but their default are added by themselves; a step of its own has what must be
 * filled or rebuilt, and comes before them, since it tells by the missing column that there is something to do.
 */
import type { Database } from 'better-sqlite3';
import { log } from '../../shared/log.ts';
import { TABLES, type TableName } from '../schema/schema.ts';
import { hasColumn, tableExists } from './catalogue.ts';
import { migrateEmbeddings, setupChunkFts } from './chunks.ts';
import {
  migrateCardImportance,
  migrateCardSessions,
  migrateFlashcardsCollected,
  migrateFlashcardsNullable,
} from './flashcards.ts';
import { markPartlyTaught, migrateAttendance, migrateClosingCards, migrateLessons } from './lessons.ts';
import { migrateReviewSubject, openLegacyThreads } from './reviews.ts';
import { addMissingColumns, createLateIndexes, rebuildTable, widenLists } from './tables.ts';

export interface Opening {
  /** Whether the file knew lessons before this opening. */
  hadLessons: boolean;
  /** Told at once, since the flag must hold even when a later step fails. */
  reportFts: (usable: boolean) => void;
}

export function runMigrations(database: Database, { hadLessons, reportFts }: Opening): void {
  migrateDocumentOrder(database);
  if (hasColumn(database, 'learning_courses', 'mindmap_id')) {
    rebuildTable(database, 'learning_courses');
    log.info('[DB] Migration: rebuilt learning_courses without mindmap_id');
  }
  dropProbedStep(database);
  forgetBranchLectures(database);

  migrateCardSessions(database);
  migrateCardImportance(database);
  openLegacyThreads(database);
  migrateLessons(database, hadLessons);
  markPartlyTaught(database);
  migrateAttendance(database);
  migrateClosingCards(database);
  migrateFlashcardsNullable(database);
  migrateFlashcardsCollected(database);
  migrateReviewSubject(database);
  migrateEmbeddings(database);

  for (const table of Object.keys(TABLES) as TableName[]) {
    addMissingColumns(database, table);
    widenLists(database, table);
    createLateIndexes(database, table);
  }
  reportFts(setupChunkFts(database));

  if (tableExists(database, 'mastery_daily')) {
    database.exec('DROP TABLE mastery_daily');
    log.info('[DB] Migration: dropped mastery_daily (mindmap-level mastery score retired)');
  }
}

/** Libraries used to show their newest document first; the order that can be dragged starts with that. */
function migrateDocumentOrder(database: Database): void {
  if (hasColumn(database, 'documents', 'sort_order')) return;
  database.transaction(() => {
    const documents = database.prepare('SELECT COUNT(*) FROM documents').pluck().get();
    addMissingColumns(
      database,
      'documents',
      ['sort_order'],
      `added sort_order to documents (${documents} rows backfilled)`,
    );
    database.exec(`
      UPDATE documents SET sort_order = numbered.position FROM (
        SELECT id, ROW_NUMBER() OVER (PARTITION BY kb_id ORDER BY created_at DESC, id DESC) - 1 AS position
        FROM documents
      ) AS numbered WHERE numbered.id = documents.id`);
  })();
}

/** Lectures of a whole branch, which no longer exist, kept their places under the name of its first card too. */
function forgetBranchLectures(database: Database): void {
  const places = `FROM app_settings WHERE key GLOB 'playback_scene_*_*'`;
  if (database.prepare(`SELECT 1 ${places}`).get()) database.exec(`DELETE ${places}`);
}

function dropProbedStep(database: Database): void {
  if (!hasColumn(database, 'learning_sessions', 'prereq_probed_step')) return;
  try {
    database.exec('ALTER TABLE learning_sessions DROP COLUMN prereq_probed_step');
    log.info('[DB] Migration: dropped prereq_probed_step from learning_sessions');
  } catch (error) {
    log.warn('[DB] Migration: prereq_probed_step 没删掉，这一列已无人读写，留着不影响使用', error);
  }
}
