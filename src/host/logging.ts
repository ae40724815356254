/** Where the host's log goes: the console and a file, each from a level of its own. */
import { appendFileSync, mkdirSync, renameSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { userDataPath } from '../base/paths.ts';
import { type LogLevel, setLogSink } from '../shared/log.ts';
import { isPackaged } from './build.ts';

const LEVELS: LogLevel[] = ['debug', 'info', 'warn', 'error'];
const CONSOLE_LEVEL: LogLevel = isPackaged ? 'error' : 'debug';
const FILE_LEVEL: LogLevel = isPackaged ? 'warn' : 'debug';
/** A file that has grown beyond this is put aside at the next start. */
const FILE_LIMIT = 5 * 1024 * 1024;

export function startLog(): void {
  const folder = isPackaged ? userDataPath('logs') : join(process.cwd(), 'logs');
  mkdirSync(folder, { recursive: true });
  const file = join(folder, 'main.log');
  if ((statSync(file, { throwIfNoEntry: false })?.size ?? 0) > FILE_LIMIT) {
    try {
      renameSync(file, join(folder, 'main.old.log'));
    } catch {
      // Another program is reading it; a later start tries again.
    }
  }
  setLogSink((level, message, details) => {
    const text = [message, ...details.map(showDetail)].join(' ');
    if (reaches(level, CONSOLE_LEVEL)) console[level](text);
    if (!reaches(level, FILE_LEVEL)) return;
    try {
      appendFileSync(file, `${new Date().toISOString()} [${level}] ${text}\n`);
    } catch {
      // A full disk must not stop what was only to be reported.
    }
  });
}

function reaches(level: LogLevel, lowest: LogLevel): boolean {
  return LEVELS.indexOf(level) >= LEVELS.indexOf(lowest);
}

export function showDetail(detail: unknown): string {
  if (typeof detail === 'string') return detail;
  if (detail instanceof Error) return showError(detail);
  try {
    return (
      JSON.stringify(detail, (_, value) => (value instanceof Error ? showError(value) : value)) ??
      String(detail)
    );
  } catch {
    return String(detail);
  }
}

/** Never an error's other properties: those of a failed request hold its headers, and with them the user's keys. */
function showError(error: Error): string {
  const text = error.stack?.includes(error.message)
    ? error.stack
    : `${error.name}: ${error.message}\n${error.stack}`;
  return error.cause instanceof Error ? `${text}\n  cause: ${error.cause.message}` : text;
}
