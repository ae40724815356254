/** Whose voice is heard: the agent's own, or else that of the speech settings. */
import { hasVoice, TTS_PROVIDER_LABELS } from './voices.ts';

async function readVoice(agentId: number | null) {
  const [config, agents] = await Promise.all([
    desktopAPI.tts.getConfig(),
    agentId === null ? [] : desktopAPI.agents.list(),
  ]);
  return { ...config, ownVoice: agents.find(({ id }) => id === agentId)?.voice.trim() ?? '' };
}

/** Whether speech is on and lacks nothing, and a name that tells one voice from another. */
export async function currentVoice(agentId: number | null): Promise<{ ready: boolean; name: string }> {
  const { ready, provider, providers, ownVoice } = await readVoice(agentId);
  const { model, voice } = providers[provider ?? 'builtin'];
  return { ready, name: [provider, model, ownVoice || voice].join('|') };
}

/** An agent keeps its voice when another provider is chosen, which then refuses it. Empty when that is not so. */
export async function foreignVoiceWarning(agentId: number | null): Promise<string> {
  const { provider, providers, ownVoice } = await readVoice(agentId);
  if (!provider || !ownVoice) return '';
  const builtin = provider === 'builtin' ? await desktopAPI.builtin.voices() : [];
  return hasVoice(provider, ownVoice, { builtin, cloned: providers.volcano.custom_voices })
    ? ''
    : `「${TTS_PROVIDER_LABELS[provider]}」没有这位老师的音色，到「设置 → Agent 管理」换一枚`;
}
