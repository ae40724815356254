/** What pages and lessons ask of speech: a text spoken by an agent, or by the voice of the settings. */
import { readFile } from 'node:fs/promises';
import { basename } from 'node:path';
import { getAgentVoice } from '../../db/agents.ts';
import { log } from '../../shared/log.ts';
import { trimmedText } from '../../shared/looseValues.ts';
import { spokenFile } from './cache.ts';

export async function synthesizeToDataUrl(
  text: string,
  agentId: number | null,
): Promise<{ dataUrl: string }> {
  const wav = await readFile(await fileOf(text, agentId));
  return { dataUrl: `data:audio/wav;base64,${wav.toString('base64')}` };
}

export async function ttsAudioSrc(text: string, agentId: number | null): Promise<{ src: string }> {
  return { src: `/tts/${basename(await fileOf(text, agentId))}` };
}

/** Has the audio made ahead; false when that failed. */
export async function warmTts(text: string, agentId: number | null): Promise<boolean> {
  try {
    await fileOf(text, agentId);
    return true;
  } catch (error) {
    log.warn('[TTS] 预生成失败:', error);
    return false;
  }
}

async function fileOf(text: string, agentId: number | null): Promise<string> {
  return spokenFile(requireSpeechText(text), getAgentVoice(agentId));
}

function requireSpeechText(text: string): string {
  const trimmed = trimmedText(text);
  if (trimmed === '') throw new Error('合成文本为空');
  return trimmed;
}
