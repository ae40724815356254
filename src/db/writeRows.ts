/**
 * Writes rows by the names of their columns, which the schema knows: a field without a column doesn't compile, and one that
 * has a column is stored.
 */
import type { Statement } from 'better-sqlite3';
import { getDatabase } from './index.ts';
import { type ColumnName, TABLES, type TableName } from './schema/schema.ts';

type Row<Table extends TableName, Fields> = Fields & {
  [Field in Exclude<keyof Fields, ColumnName<Table>>]: never;
};

/** Whatever names a record from elsewhere has, only these become SQL. */
const columnsIn = (table: TableName, record: object) =>
  Object.keys(TABLES[table].columns).filter((column) => column in record);

/** By their SQL: a backup brings thousands of rows, and to prepare an insertion takes as long as to write one. */
const insertions = new Map<string, Statement>();

/** For rows that have the same fields as the first one. `ending` can have it give back the row, which takes longer. */
export function insertion(table: TableName, first: object, ending = '', verb = 'INSERT'): Statement {
  const columns = columnsIn(table, first);
  const values = columns.map((column) => `@${column}`);
  const sql = `${verb} INTO ${table} (${columns.join(', ')}) VALUES (${values.join(', ')}) ${ending}`;
  const database = getDatabase();
  let insert = insertions.get(sql);
  if (insert?.database !== database) {
    insert = database.prepare(sql);
    insertions.set(sql, insert);
  }
  return insert;
}

/** Gives the new row's id. */
export function insertRow<Table extends TableName, Fields extends object>(
  table: Table,
  row: Row<Table, Fields>,
): number {
  return Number(insertion(table, row).run(row).lastInsertRowid);
}

/** In place of the row that has its key, if there is one. */
export function replaceRow<Table extends TableName, Fields extends object>(
  table: Table,
  row: Row<Table, Fields>,
): void {
  insertion(table, row, '', 'INSERT OR REPLACE').run(row);
}

/** Whether there is such a row. */
export function updateRow<Table extends TableName, Fields extends object>(
  table: Table,
  id: number,
  fields: Row<Table, Fields>,
): boolean {
  const assignments = columnsIn(table, fields).map((column) => `${column} = @${column}`);
  const update = getDatabase().prepare(`UPDATE ${table} SET ${assignments.join(', ')} WHERE id = @id`);
  return update.run({ ...fields, id }).changes > 0;
}
