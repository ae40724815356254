/** Every spoken text is made once and kept as a file, which the web server hands to the pages. */
import { createHash } from 'node:crypto';
import { open, readdir, readFile, rm, stat, utimes } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { joinWork } from '../../base/joinWork.ts';
import { userDataDir } from '../../base/paths.ts';
import { replaceFile } from '../../base/replaceFile.ts';
import { readTtsConfig } from '../../endpoints/ttsSettings.ts';
import { log } from '../../shared/log.ts';
import { fixWavSizes, isWavHeaderConsistent } from '../../shared/wav.ts';
import { withoutKeys } from '../withoutKeys.ts';
import { resolveTtsProvider, type Speaker, withVoiceOverride } from './config.ts';
import { isRetryableTtsError, ttsErrorText } from './errors.ts';
import { readSigns } from './readSigns.ts';

const TTS_MAX_ATTEMPTS = 6;
const TTS_RETRY_STEP_MS = 800;
const HEAD_BYTES = 256;
/** Thirty hours of narration. */
const KEPT_BYTES = 5_000_000_000;

/** Whoever asks for a text that is being made waits with the others. */
const ttsInFlight = new Map<string, Promise<string>>();

export function ttsCacheDir(): string {
  return userDataDir('tts-cache');
}

/** The path of the text's audio, made when there is none yet. Without a voice that of the settings speaks. */
export function spokenFile(text: string, voice: string | null): Promise<string> {
  const speaker = resolveTtsProvider(withVoiceOverride(readTtsConfig(), voice));
  const key = `${speaker.provider.namespace(speaker.credentials)}|${text}`;
  return joinWork(ttsInFlight, key, () => makeFile(ttsCachePath(key), speaker, text));
}

function ttsCachePath(key: string): string {
  return join(ttsCacheDir(), `${createHash('sha1').update(key).digest('hex')}.wav`);
}

async function makeFile(path: string, speaker: Speaker, text: string): Promise<string> {
  if (!(await hasSoundFile(path))) await replaceFile(path, fixWavSizes(await synthesize(speaker, text)));
  return path;
}

/** Looks at the beginning only: a lesson has hundreds of these files. */
async function hasSoundFile(path: string): Promise<boolean> {
  const file = await open(path).catch(() => null);
  if (!file) return false;
  let isConsistent: boolean;
  try {
    const { size, mtime } = await file.stat();
    // Left by a crash, or by a service that sent nothing: it would stay silent for good.
    if (size === 0) return false;
    // Tells that somebody still listens to it: many systems take no note of that by themselves.
    await utimes(path, new Date(), mtime).catch(() => {});
    const { buffer, bytesRead } = await file.read(Buffer.alloc(HEAD_BYTES), 0, HEAD_BYTES, 0);
    isConsistent = isWavHeaderConsistent(buffer.subarray(0, bytesRead), size);
  } finally {
    await file.close();
  }
  if (!isConsistent) await repair(path);
  return true;
}

async function repair(path: string): Promise<void> {
  const bytes = await readFile(path);
  const fixed = fixWavSizes(bytes);
  if (!bytes.equals(fixed)) await replaceFile(path, fixed);
}

/** Deletes what nobody has listened to for the longest time, when there is more than is kept. It can be made again. */
export async function dropOldSpeech(keptBytes = KEPT_BYTES): Promise<void> {
  const folder = ttsCacheDir();
  const files: { path: string; size: number; heardAt: number }[] = [];
  // One after the other: what a page wants from the disk would wait for all of them.
  for (const name of await readdir(folder)) {
    const path = join(folder, name);
    // One that is just being written may have got its name meanwhile.
    const stats = await stat(path).catch(() => null);
    files.push({ path, size: stats?.size ?? 0, heardAt: stats?.atimeMs ?? 0 });
  }
  let bytes = files.reduce((sum, { size }) => sum + size, 0);
  for (const { path, size } of files.sort((a, b) => a.heardAt - b.heardAt)) {
    if (bytes <= keptBytes) return;
    await rm(path, { force: true });
    bytes -= size;
  }
}

async function synthesize({ provider, credentials }: Speaker, text: string): Promise<Uint8Array> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await provider.synthesize(credentials, readSigns(text));
    } catch (error) {
      const reason = withoutKeys(ttsErrorText(error), credentials);
      if (attempt === TTS_MAX_ATTEMPTS || !isRetryableTtsError(reason)) {
        log.warn('[TTS] 合成失败:', reason);
        throw new Error(reason);
      }
      log.warn(`[TTS] 第 ${attempt} 次合成失败，重试:`, reason);
      await sleep(TTS_RETRY_STEP_MS * attempt);
    }
  }
}
