import type { ColumnName, TableName } from './schema/schema.ts';

/** The columns of a record, for a SELECT: the compiler asks for each of its fields, and refuses one without a column. */
export function columnList<Table extends TableName, Row>(
  columns: {
    [Field in keyof Row]: Field extends ColumnName<Table> ? true : never;
  },
): string {
  return Object.keys(columns).join(', ');
}
