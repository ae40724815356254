/** What a database file says about itself: the migrations decide by this, there is no version number. */
import type { Database } from 'better-sqlite3';

interface ColumnInfo {
  name: string;
  notnull: number;
}

/** Empty when there is no such table. */
export function columnsOf(database: Database, table: string): ColumnInfo[] {
  return database.pragma(`table_info(${table})`) as ColumnInfo[];
}

export function hasColumn(database: Database, table: string, column: string): boolean {
  return columnsOf(database, table).some(({ name }) => name === column);
}

export function tableExists(database: Database, table: string): boolean {
  return columnsOf(database, table).length > 0;
}

/** Of a table or an index; empty when there is none. */
export function storedDefinition(database: Database, name: string): string {
  const sql = database.prepare('SELECT sql FROM sqlite_master WHERE name = ?').pluck().get(name);
  return (sql as string | undefined) ?? '';
}
