/** Hands web addresses to the user's own browser, and documents to the program that shows them. */
import { spawn } from 'node:child_process';
import { stat } from 'node:fs/promises';
import { extname, isAbsolute } from 'node:path';
import { log } from '../../shared/log.ts';
import { DOCUMENT_TYPES } from '../../shared/records/knowledge.ts';

/** A starter that still runs after this time has found its program. */
const STARTED_AFTER_MS = 3000;

/** Only web addresses: anything else could start a program. */
export async function openInBrowser(address: string): Promise<void> {
  if (!isWebAddress(address)) throw new Error(`Not a web address: ${address}`);
  await openWithSystem(new URL(address).href);
}

/** Only the kinds that a knowledge base takes: whatever path a record holds, it must not start a program. */
export async function openDocument(path: string): Promise<void> {
  const extension = extname(path).toLowerCase();
  const isDocument = isAbsolute(path) && DOCUMENT_TYPES.some((type) => extension === `.${type}`);
  if (!isDocument || !(await stat(path)).isFile()) throw new Error(`Not a document: ${path}`);
  await openWithSystem(path);
}

/** For a link that leads out of the page; links of other kinds do nothing. */
export function openLink(address: string): void {
  if (!isWebAddress(address)) return;
  openInBrowser(address).catch((error) => log.warn('[Window] A link could not be opened:', error));
}

function isWebAddress(address: string): boolean {
  return URL.canParse(address) && /^https?:$/.test(new URL(address).protocol);
}

/** No shell is between us and the program, so nothing in the target can be taken for a command. */
function openWithSystem(target: string): Promise<void> {
  const [command, ...args] = {
    darwin: ['open', target],
    win32: ['rundll32', 'url.dll,FileProtocolHandler', target],
  }[process.platform as string] ?? ['xdg-open', target];
  return new Promise((resolve, reject) => {
    const starter = spawn(command!, args, { stdio: 'ignore', detached: true });
    const timer = setTimeout(resolve, STARTED_AFTER_MS).unref();
    starter.on('error', reject);
    starter.on('exit', (code) => {
      clearTimeout(timer);
      if (code === 0) resolve();
      else reject(new Error(`${command} could not open ${target} (${code})`));
    });
    starter.unref();
  });
}
