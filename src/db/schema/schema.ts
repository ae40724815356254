/**
 * The schema of the user's database. It is a stored format: a file written by one version is opened by the next.
 * Times are Unix seconds and structured values JSON text unless a column says otherwise. References are never
 * enforced, since cards and exams may outlive their map.
 */
import { APPLICATION_TABLES } from './application.ts';
import { createIndexesSql, createTableSql, type TableDefinition } from './definition.ts';
import { KNOWLEDGE_TABLES } from './knowledge.ts';
import { LEARNING_TABLES } from './learning.ts';
import { MAP_TABLES } from './maps.ts';
import { PRACTICE_TABLES } from './practice.ts';
import { REVIEW_TABLES } from './review.ts';

const ALL_TABLES = {
  ...MAP_TABLES,
  ...APPLICATION_TABLES,
  ...KNOWLEDGE_TABLES,
  ...LEARNING_TABLES,
  ...REVIEW_TABLES,
  ...PRACTICE_TABLES,
};

export type TableName = keyof typeof ALL_TABLES;
export type ColumnName<Table extends TableName> = keyof (typeof ALL_TABLES)[Table]['columns'];

export const TABLES: Record<TableName, TableDefinition> = ALL_TABLES;

/** Creates whatever is missing and leaves the rest alone; safe on a file of any age. */
export const SCHEMA_SQL = Object.entries(TABLES)
  .map(([name, table]) => `${createTableSql(name, table)}\n${createIndexesSql(name, table.indexes)}`)
  .join('\n');
