/** The two ways in which an older table gets the current definition: columns are added, or the table is built anew. */
import type { Database } from 'better-sqlite3';
import { log } from '../../shared/log.ts';
import { createIndexesSql, createTableSql } from '../schema/definition.ts';
import { TABLES, type TableName } from '../schema/schema.ts';
import { columnsOf, storedDefinition } from './catalogue.ts';

/** Adds those of the columns, at first all, that the table lacks and says so in the log; returns whether there were any. */
export function addMissingColumns(
  database: Database,
  table: TableName,
  columns = Object.keys(TABLES[table].columns),
  message?: string,
): boolean {
  const present = new Set(columnsOf(database, table).map(({ name }) => name));
  const missing = columns.filter((column) => !present.has(column));
  if (missing.length === 0) return false;
  for (const column of missing) {
    database.exec(`ALTER TABLE ${table} ADD COLUMN ${column} ${TABLES[table].columns[column]}`);
  }
  log.info(`[DB] Migration: ${message ?? `added ${missing.join('/')} to ${table}`}`);
  return true;
}

/** A file refuses every value that the lists of its tables lack, and they stay as they were when it was made. */
export function widenLists(database: Database, table: TableName): void {
  const present = allowedValues(storedDefinition(database, table));
  const added = [...allowedValues(createTableSql(table, TABLES[table]))].flatMap(([column, values]) => {
    const missing = values.filter((value) => present.get(column)?.includes(value) === false);
    return missing.length > 0 ? `${column} CHECK (+${missing.join(', ')})` : [];
  });
  if (added.length === 0) return;
  rebuildTable(database, table);
  log.info(`[DB] Migration: rebuilt ${table} table with extended ${added.join(', ')}`);
}

/** By column. */
function allowedValues(definition: string): Map<string, string[]> {
  const lists = definition.matchAll(/(\w+)\s+IN\s*\(([^)]*)\)/gi);
  return new Map(Array.from(lists, ([, column, list]) => [column!, list!.match(/[^',\s]+/g) ?? []]));
}

/** One that is defined differently by now is made anew. */
export function createLateIndexes(database: Database, table: TableName): void {
  for (const [name, definition] of Object.entries(TABLES[table].lateIndexes ?? {})) {
    const sql = createIndexesSql(table, { [name]: definition });
    const [, stored] = storedDefinition(database, name).split(name);
    if (stored && !sql.includes(stored)) database.exec(`DROP INDEX ${name}`);
    database.exec(sql);
  }
}

/** Fills the new table from the old one, and throws when rows are missing. */
type CopyRows = (from: TableName, to: string) => void;

/**
 * Gives a table its current definition in one transaction. The new table is made under a temporary name and renamed at
 * the end: renaming the old one away would drag the references of other tables along.
 */
export function rebuildTable(
  database: Database,
  table: TableName,
  copyRows: CopyRows = (from, to) => copySharedColumns(database, from, to),
): void {
  const temporary = `${table}_new`;
  const sequence = () =>
    database.prepare('SELECT seq FROM sqlite_sequence WHERE name = ?').pluck().get(table);
  database.transaction(() => {
    database.exec(createTableSql(temporary, TABLES[table]));
    copyRows(table, temporary);
    const lastGivenId = sequence();
    database.exec(`DROP TABLE ${table}; ALTER TABLE ${temporary} RENAME TO ${table};`);
    if (lastGivenId !== undefined) {
      // Ids of deleted rows must not be given again: dangling records would attach to new ones.
      database.prepare('DELETE FROM sqlite_sequence WHERE name = ?').run(table);
      database.prepare('INSERT INTO sqlite_sequence (name, seq) VALUES (?, ?)').run(table, lastGivenId);
    }
    database.exec(createIndexesSql(table, TABLES[table].indexes));
    createLateIndexes(database, table);
  })();
}

function copySharedColumns(database: Database, from: TableName, to: string): void {
  const columns = columnsOf(database, from)
    .map(({ name }) => name)
    .filter((name) => name in TABLES[from].columns)
    .join(', ');
  database.exec(`INSERT INTO ${to} (${columns}) SELECT ${columns} FROM ${from}`);
  const count = (name: string) => database.prepare(`SELECT COUNT(*) FROM ${name}`).pluck().get();
  const [before, after] = [count(from), count(to)];
  if (before !== after) {
    throw new Error(`${from} migration row count mismatch (old=${before}, new=${after})`);
  }
}
