/** Narration audio comes from the local web server, also into the desktop window, whose own address it is not. */
import { isWebMode } from '../../bridge/webBridge.ts';

const DEFAULT_PORT = 8321;

let base: Promise<string> | undefined;

/** What stands before a path such as "/tts/….wav". */
export function localWebBase(): Promise<string> {
  base ??= isWebMode() ? Promise.resolve('') : readBase();
  return base;
}

async function readBase(): Promise<string> {
  const { port } = await desktopAPI.web.getAccessInfo().catch(() => ({ port: DEFAULT_PORT }));
  return `http://127.0.0.1:${port}`;
}
