import { dirname } from 'node:path';
import Database from 'better-sqlite3';
import { databaseFile } from './index.ts';

/** The database's own ways to say that its file, or the disk below it, can't be read. */
const UNREADABLE = /^SQLITE_(CORRUPT|NOTADB|IOERR|CANTOPEN)/;

/** A failure in words for the user, who must learn where the data lies when the program can't read it; others stay. */
export function explainDamage(error: unknown): unknown {
  if (!(error instanceof Database.SqliteError) || !UNREADABLE.test(error.code)) return error;
  const folder = dirname(databaseFile());
  return new Error(
    `数据库文件坏了或读不到（${error.message}）。数据都在文件夹 ${folder} 里，请先整个复制一份留底。`,
  );
}
