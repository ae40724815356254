/** What is typed into agents and not yet saved. It outlives the screen: other agents are looked at meanwhile. */
import { createStore } from 'solid-js/store';
import type { AgentInput } from '../../../shared/records/agent.ts';
import { keepDraft as keepInBrowser, readDraft } from '../../ui/draft.ts';

/** Stands for the agent that is still to be made. */
export const NEW_AGENT = 0;

/** With what was stored when the writing began. */
type Draft = AgentInput & { over?: AgentInput };

type Drafts = Record<number, Draft | undefined>;

const [drafts, setDrafts] = createStore<Drafts>(readDraft<Drafts>('agents') ?? {});

export const draftOf = (id: number): AgentInput | undefined => drafts[id];

const isSame = (one: AgentInput, other: AgentInput) =>
  one.name === other.name && one.persona === other.persona && one.voice === other.voice;

/** Whether saving would replace what was written elsewhere meanwhile. */
export function isOvertaken(id: number, stored: AgentInput): boolean {
  const draft = drafts[id];
  return draft?.over !== undefined && !isSame(draft.over, stored) && !isSame(draft, stored);
}

/** A draft that says what is stored anyway is none. */
export function keepDraft(id: number, draft: AgentInput, stored: AgentInput): void {
  const { name, persona, voice } = draft;
  const over = drafts[id]?.over ?? { name: stored.name, persona: stored.persona, voice: stored.voice };
  setDrafts(id, isSame(draft, stored) ? undefined : { name, persona, voice, over });
  keepInBrowser('agents', drafts);
}

export function dropDraft(id: number): void {
  setDrafts(id, undefined);
  keepInBrowser('agents', drafts);
}
