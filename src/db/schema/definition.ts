/** How a table is written down: once, for the schema script and for the migrations that bring older files up to it. */
export interface TableDefinition {
  /** Column name → its SQL definition. */
  columns: Record<string, string>;
  constraint?: string;
  /** Index name → the indexed columns, and after WHERE the indexed rows. */
  indexes?: Record<string, string>;
  /** Indexes on columns that older files lack: the migrations create them once the column is there. */
  lateIndexes?: Record<string, string>;
}

export const ID = 'INTEGER PRIMARY KEY AUTOINCREMENT';

export function oneOf(column: string, values: readonly string[]): string {
  return `CHECK (${column} IN (${values.map((value) => `'${value}'`).join(', ')}))`;
}

export function createTableSql(name: string, { columns, constraint }: TableDefinition): string {
  const lines = Object.entries(columns).map(([column, definition]) => `${column} ${definition}`);
  if (constraint) lines.push(constraint);
  return `CREATE TABLE IF NOT EXISTS ${name} (\n  ${lines.join(',\n  ')}\n);`;
}

export function createIndexesSql(table: string, indexes: Record<string, string> = {}): string {
  return Object.entries(indexes)
    .map(([name, definition]) => {
      const [columns, rows] = definition.split(' WHERE ');
      return `CREATE INDEX IF NOT EXISTS ${name} ON ${table}(${columns})${rows ? ` WHERE ${rows}` : ''};`;
    })
    .join('\n');
}
