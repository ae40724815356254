/** The knowledge base that the AI's work on a map rests on. The map remembers it. */
import { type Accessor, createSignal } from 'solid-js';
import type { KnowledgeBase } from '../../shared/records/knowledge.ts';
import { readSetting, saveSetting } from '../ui/pageSettings.ts';

const PASSAGES = 8;

export interface MapSource {
  /** All bases in which something can be found. */
  bases: KnowledgeBase[];
  chosen: Accessor<number | null>;
  choose: (kbId: number | null) => void;
  /** Without a service for vectors nothing is found in any of them. */
  canSearch: boolean;
}

export async function readMapSource(mindmapId: number): Promise<MapSource> {
  const setting = `prompt_kb_${mindmapId}` as const;
  const [all, stored, service] = await Promise.all([
    desktopAPI.kb.list().catch(() => []),
    readSetting(setting).catch(() => null),
    desktopAPI.kb.getEmbeddingConfig().catch(() => undefined),
  ]);
  const bases = all.filter((base) => base.chunk_count > 0);
  const [chosen, setChosen] = createSignal(bases.find(({ id }) => id === stored)?.id ?? null);
  const choose = (kbId: number | null) => {
    setChosen(kbId);
    saveSetting(setting, kbId).catch(() => {});
  };
  return { bases, chosen, choose, canSearch: service !== null };
}

/** The passages that belong to a question; undefined without a base, and when the search fails. */
export async function findPassages({ chosen }: MapSource, query: string): Promise<string | undefined> {
  const kb_id = chosen();
  if (kb_id === null) return undefined;
  try {
    const { context } = await desktopAPI.kb.query({ kb_id, query, top_k: PASSAGES, scene: 'expand' });
    return context || undefined;
  } catch (error) {
    console.error('RAG query failed, proceeding without RAG:', error);
    return undefined;
  }
}
