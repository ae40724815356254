/** Settings of host and page: one row for each key, its value stored as JSON text. */
import Database from 'better-sqlite3';
import type { SettingName, Settings } from '../shared/records/settings.ts';
import { databaseFile, getDatabase } from './index.ts';

const READ = 'SELECT value FROM app_settings WHERE key = ?';

export function readSetting<Name extends SettingName>(key: Name): Settings[Name] | null {
  const text = readSettingText(key);
  return text === null ? null : JSON.parse(text);
}

/** The JSON text as it is stored, for those who keep a copy of it or must not trust it. */
export function readSettingText(key: SettingName): string | null {
  const text = getDatabase().prepare(READ).pluck().get(key);
  return (text as string | undefined) ?? null;
}

/** For what can't wait until the database is brought up to date. Null when it can't be read as it is. */
export function peekSetting(key: SettingName): unknown {
  try {
    const database = new Database(databaseFile(), { readonly: true });
    const text = database.prepare(READ).pluck().get(key);
    database.close();
    return JSON.parse(text as string);
  } catch {
    return null;
  }
}

export function writeSetting<Name extends SettingName>(key: Name, value: Settings[Name]): void {
  const text = JSON.stringify(value);
  if (text === undefined) throw new Error(`The setting ${key} needs a value`);
  writeSettingText(key, text);
}

export function writeSettingText(key: SettingName, text: string): void {
  getDatabase()
    .prepare(
      'INSERT INTO app_settings (key, value) VALUES (?, ?) ON CONFLICT(key) DO UPDATE SET value = excluded.value',
    )
    .run(key, text);
}

export function deleteSetting(key: SettingName): void {
  getDatabase().prepare('DELETE FROM app_settings WHERE key = ?').run(key);
}
