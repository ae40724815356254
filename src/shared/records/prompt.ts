export type ChatRole = 'system' | 'user' | 'assistant';

/** One message of a model call. */
export interface ChatMessage {
  role: ChatRole;
  content: string;
}

export type PromptKind = 'persona' | 'task-rules' | 'protocol' | 'output-contract' | 'style';

export interface PromptBlock {
  /** The prompt's id, a point and the block's name; the key of a user's edit. */
  id: string;
  label: string;
  kind: PromptKind;
  locked: boolean;
  /** Written before the text when another block was emitted before this one. */
  glue: string;
  text: string;
  cacheTier: 'session' | 'turn';
  /** "agent": the persona of the agent who speaks supplies the text. */
  editableBy?: 'agent';
  /** Name of a value; the block is emitted only while that value is present. */
  when?: string;
  why?: string;
  sharedBy?: string[];
  duplicateOf?: string;
  dynamic?: string;
}

export interface PromptSpec {
  id: string;
  module: string;
  title: string;
  callSites: string[];
  /** The blocks of the system message, in order. */
  blocks: PromptBlock[];
  /** The blocks of the user message, in order. */
  turn?: PromptBlock[];
  factoryAlias?: string;
  dynamicSegments?: { label: string; source: string; note?: string }[];
}

/** A block as it is rendered and as the prompt manager shows it. */
export interface ResolvedPromptBlock extends Omit<PromptBlock, 'text' | 'cacheTier' | 'editableBy'> {
  role: 'system' | 'user';
  factoryText: string;
  overrideText: string | null;
  effectiveText: string;
  overridden: boolean;
  /** The factory text has changed since the user's edit was made. */
  drifted: boolean;
  editableBy: 'agent' | 'global';
  globallyEditable: boolean;
}

export interface PromptSpecSummary {
  id: string;
  module: string;
  title: string;
  blockCount: number;
  overriddenCount: number;
}

export interface PromptGroup {
  module: string;
  specs: PromptSpecSummary[];
}

export interface PromptBlueprint {
  id: string;
  module: string;
  title: string;
  callSites: string[];
  blocks: ResolvedPromptBlock[];
  overriddenCount: number;
}

export type PromptEditResult = { ok: true } | { ok: false; error: string };
