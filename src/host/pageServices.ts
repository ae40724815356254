import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { handleMermaidCheckResult } from '../ai/mermaidCheck.ts';
import { type FileAnswer, readImage } from '../base/images.ts';
import { resolveInside } from '../base/paths.ts';
import type { MermaidCheckResult } from '../shared/api/events.ts';
import { mimeType } from '../web/mimeType.ts';
import { pageFolder } from './build.ts';
import { CHANNEL_HANDLERS } from './channels/table.ts';
import type { PageServices } from './shell/DesktopShell.ts';

/** What the page in the desktop window reaches: the same channels and pictures as a browser of the network. */
export const pageServices: PageServices = {
  handlers: CHANNEL_HANDLERS,
  receive(channel, payload) {
    if (channel === 'mermaid:check-result') handleMermaidCheckResult(payload as MermaidCheckResult);
  },
  readImage,
  readPageFile,
};

/** An address that names no file means the page itself. */
async function readPageFile(pathname: string): Promise<FileAnswer> {
  const named = resolveInside(pageFolder, decodeURIComponent(pathname));
  const entry = join(pageFolder, 'index.html');
  const body = named && (await readFile(named).catch(() => null));
  if (named && body) return { status: 200, body, contentType: mimeType(named) };
  return { status: 200, body: await readFile(entry), contentType: mimeType(entry) };
}
