/** Writes what the page prints to its console into the host's log. */
import type { CDPSession, Protocol } from 'puppeteer-core';
import { type LogLevel, log } from '../../shared/log.ts';

export type PageLogLevel = 'debug' | 'error';

const LEVELS: Partial<Record<Protocol.Runtime.ConsoleAPICalledEventType, LogLevel>> = {
  debug: 'debug',
  warning: 'warn',
  error: 'error',
  assert: 'error',
};

export function forwardPageLog(page: CDPSession, lowest: PageLogLevel): void {
  const write = (level: LogLevel, text: string, frame?: Protocol.Runtime.CallFrame) => {
    if (lowest === 'error' && level !== 'error') return;
    log[level](`[Renderer] ${text} (${frame?.url ?? ''}:${frame ? frame.lineNumber + 1 : 0})`);
  };
  page.on('Runtime.consoleAPICalled', ({ type, args, stackTrace }) => {
    write(LEVELS[type] ?? 'info', args.map(showArgument).join(' '), stackTrace?.callFrames[0]);
  });
  page.on('Runtime.exceptionThrown', ({ exceptionDetails: { text, exception, stackTrace } }) => {
    write('error', exception?.description ?? text, stackTrace?.callFrames[0]);
  });
}

function showArgument({ value, description }: Protocol.Runtime.RemoteObject): string {
  return description ?? (typeof value === 'string' ? value : JSON.stringify(value));
}
