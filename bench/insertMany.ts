import { getDatabase } from '../src/db/index.ts';

/** Adds `count` rows; the values are SQL expressions of `i`, which counts from 0. */
export function insertMany(
  count: number,
  table: string,
  columns: string,
  values: string,
  ...texts: string[]
) {
  getDatabase()
    .prepare(
      `WITH RECURSIVE numbers(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM numbers WHERE i < ${count - 1})
       INSERT INTO ${table} (${columns}) SELECT ${values} FROM numbers`,
    )
    .run(...texts);
}
