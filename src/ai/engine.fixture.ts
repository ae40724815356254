/**
 * For tests: an empty database, the fake model service as the default provider, and a window that notes its events and
 * accepts every diagram.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type FakeModelProvider, fakeProvider, startModelProvider } from '../../fakes/modelProvider.ts';
import { type EventWindow, setWindowSource } from '../base/events.ts';
import { useDatabaseFolder } from '../db/index.ts';
import { createMindmap, createNode } from '../db/maps/mindmaps.ts';
import { insertProvider } from '../db/providers.ts';
import { serializeDeck } from '../shared/deck.ts';
import type { MindmapNode, NodeInput } from '../shared/records/mindmap.ts';
import type { AiProvider } from '../shared/records/provider.ts';
import { handleMermaidCheckResult } from './mermaidCheck.ts';

interface SentEvent {
  event: string;
  payload: unknown;
}

export interface Engine {
  model: FakeModelProvider;
  events: SentEvent[];
  /** A provider of the fake service; the model's name chooses how it behaves. */
  provider: (modelId: string) => AiProvider;
  node: (input?: Partial<NodeInput>) => MindmapNode;
  close: () => Promise<void>;
}

export async function startEngine(): Promise<Engine> {
  const folder = mkdtempSync(join(tmpdir(), 'quorvantile-ai-'));
  useDatabaseFolder(folder);
  const model = await startModelProvider();
  const events: SentEvent[] = [];
  openWindow((event, payload) => {
    if (event === 'mermaid:check-request') {
      handleMermaidCheckResult({ id: (payload as { id: number }).id, ok: true });
    } else events.push({ event, payload });
  });
  const mindmap = createMindmap({ title: '光合作用' });
  return {
    model,
    events,
    provider: (modelId) => insertProvider(fakeProvider(model, modelId)),
    node: (input = {}) => createNode({ mindmap_id: mindmap.id, title: '光反应', ...input }),
    close: async () => {
      closeWindows();
      useDatabaseFolder(folder);
      rmSync(folder, { recursive: true });
      await model.close();
    },
  };
}

export function openWindow(send: EventWindow['send']): void {
  const window: EventWindow = { send, isDestroyed: () => false };
  setWindowSource({ windows: () => [window], focusedWindow: () => window });
}

export function closeWindows(): void {
  setWindowSource({ windows: () => [], focusedWindow: () => null });
}

export function deck(...slides: { title?: string; body?: string; steps?: object[] }[]): string {
  return serializeDeck(slides);
}
