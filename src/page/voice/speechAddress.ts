/** Spoken texts come from the local web server, also into the desktop window, whose own address it is not. */
import { isWebMode } from '../../bridge/webBridge.ts';
import { DEFAULT_WEB_PORT } from '../../shared/records/system.ts';

const SOUND_TIMEOUT_MS = 10_000;

let base: Promise<string> | undefined;

/** Has a text spoken, and answers where to hear it. Without an agent the voice of the settings speaks. */
export async function speechAddress(text: string, agentId: number | null): Promise<string> {
  base ??= isWebMode() ? Promise.resolve('') : readBase();
  const [{ src }, before] = await Promise.all([desktopAPI.tts.audioSrc(text, agentId), base]);
  return before + src;
}

/**
 * The same with the sound in memory, where it can be heard though the connection is gone. Whoever asks for it revokes the
 * address in the end.
 */
export async function speechInMemory(text: string, agentId: number | null): Promise<string> {
  const address = await speechAddress(text, agentId);
  try {
    const response = await fetch(address, { signal: AbortSignal.timeout(SOUND_TIMEOUT_MS) });
    return response.ok ? URL.createObjectURL(await response.blob()) : address;
  } catch {
    return address;
  }
}

async function readBase(): Promise<string> {
  const { port } = await desktopAPI.web.getAccessInfo().catch(() => ({ port: DEFAULT_WEB_PORT }));
  return `http://127.0.0.1:${port}`;
}
