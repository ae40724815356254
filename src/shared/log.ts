/**
 * The host's log, reachable from every room. Where a line goes is decided at start-up, so that storage and services
 * know neither files nor the console. Messages begin with the component's tag, as in "[DB] Opening database at:".
 */
export type LogLevel = 'debug' | 'info' | 'warn' | 'error';
type LogSink = (level: LogLevel, message: string, details: unknown[]) => void;

let sink: LogSink = () => {};

export function setLogSink(next: LogSink): void {
  sink = next;
}

export const log = {
  debug: (message: string, ...details: unknown[]) => sink('debug', message, details),
  info: (message: string, ...details: unknown[]) => sink('info', message, details),
  warn: (message: string, ...details: unknown[]) => sink('warn', message, details),
  error: (message: string, ...details: unknown[]) => sink('error', message, details),
};
