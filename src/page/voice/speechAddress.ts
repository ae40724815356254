/** Spoken texts come from the local web server, also into the desktop window, whose own address it is not. */
import { isWebMode } from '../../bridge/webBridge.ts';

const DEFAULT_PORT = 8321;

let base: Promise<string> | undefined;

/** Has a text spoken, and answers where to hear it. Without an agent the voice of the settings speaks. */
export async function speechAddress(text: string, agentId: number | null): Promise<string> {
  base ??= isWebMode() ? Promise.resolve('') : readBase();
  const [{ src }, before] = await Promise.all([desktopAPI.tts.audioSrc(text, agentId), base]);
  return before + src;
}

async function readBase(): Promise<string> {
  const { port } = await desktopAPI.web.getAccessInfo().catch(() => ({ port: DEFAULT_PORT }));
  return `http://127.0.0.1:${port}`;
}
