/** What is typed into agents and not yet saved. It outlives the screen: other agents are looked at meanwhile. */
import { createStore } from 'solid-js/store';
import type { AgentInput } from '../../../shared/records/agent.ts';
import { keepDraft as keepInBrowser, readDraft } from '../../ui/draft.ts';

/** Stands for the agent that is still to be made. */
export const NEW_AGENT = 0;

type Drafts = Record<number, AgentInput | undefined>;

const [drafts, setDrafts] = createStore<Drafts>(readDraft<Drafts>('agents') ?? {});

export const draftOf = (id: number): AgentInput | undefined => drafts[id];

/** A draft that says what is stored anyway is none. */
export function keepDraft(id: number, draft: AgentInput, stored: AgentInput): void {
  const { name, persona, voice } = draft;
  const isChanged = name !== stored.name || persona !== stored.persona || voice !== stored.voice;
  setDrafts(id, isChanged ? { name, persona, voice } : undefined);
  keepInBrowser('agents', drafts);
}

export function dropDraft(id: number): void {
  setDrafts(id, undefined);
  keepInBrowser('agents', drafts);
}
