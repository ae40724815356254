import { type NodeProposal, readNodeProposals } from '../maps/nodeProposals.ts';
import { readNodeReferences } from '../maps/nodeRefs.ts';
import { asText, isNumber, trimmedText } from '../shared/looseValues.ts';
import { TEACHING_ACTIONS } from '../shared/records/learning.ts';
import type { OverviewPage } from './courseOverview.ts';

/** What the tutor does in one turn, as far as it can be read from his reply. */
export interface TeachingTurn {
  action: (typeof TEACHING_ACTIONS)[number];
  reply: string;
  /** Both are absent when the model didn't say. */
  isCorrect?: boolean;
  stepCompleted?: boolean;
  /** With which step of the plan he goes on, counted from 1, when the learner knows several. */
  nextStep?: number;
  /** Material that he asks for before he answers. */
  wanted: WantedMaterial;
  nodeProposals: readonly NodeProposal[];
  /** The cards to be played, by id or title. */
  playbill: (number | string)[];
  /** Why he does it; for the log. */
  reason: string;
  logId: number | null;
}

export interface WantedMaterial {
  overview: Partial<OverviewPage>;
  nodes: (number | string)[];
  /** Empty when nothing is to be looked up. */
  search: string;
}

/** The tutor's reply as he wrote it. */
export interface TutorAnswer {
  fields: Record<string, unknown>;
  logId: number | null;
}

/** The transcript shows the tutor his own words behind his action, and some models copy that. */
const SPEAKER_TAG = new RegExp(`^\\s*\\[(${TEACHING_ACTIONS.join('|')})\\]\\s*`);

export function toTeachingTurn({ fields, logId }: TutorAnswer): TeachingTurn {
  const { next_step: nextStep, load_page: page, load_page_size: size } = fields;
  const reply = asText(fields.reply);
  const stepCompleted = readVerdict(fields.step_completed);
  return {
    action: readAction(trimmedText(fields.action) || SPEAKER_TAG.exec(reply)?.[1]),
    reply: reply.replace(SPEAKER_TAG, ''),
    // Some models leave the judgement out, and say only that the step is done.
    isCorrect: readVerdict(fields.correctness) ?? (stepCompleted || undefined),
    stepCompleted,
    nextStep: isNumber(nextStep) ? nextStep : undefined,
    wanted: {
      overview: { ...(isNumber(page) && { page }), ...(isNumber(size) && { size }) },
      nodes: readNodeReferences(fields.load_nodes),
      search: trimmedText(fields.search_kb),
    },
    nodeProposals: readNodeProposals(fields.node_proposals, true),
    playbill: readNodeReferences(fields.playbill),
    reason: asText(fields.reason),
    logId,
  };
}

/** What a model has made up is a lecture. */
function readAction(named = ''): TeachingTurn['action'] {
  const name = named.toLowerCase().replace(/[\s-]+/g, '_');
  return TEACHING_ACTIONS.find((action) => [name, `${name}_segment`].includes(action)) ?? 'explain';
}

const YES = /^(?:correct|right|true|yes|done|completed?|(?:完全|回答)?正确|对|是|(?:已经?)?完成)[.!。！]?$/i;
const NO = /^(?:partial|incorrect|wrong|false|no$|部分|错|否|not (?!a)|(?:[不未]|没有?)[完讲正对])/i;

/** Small models judge in words of their own. */
function readVerdict(value: unknown): boolean | undefined {
  const word = String(value).trim();
  return YES.test(word) || (NO.test(word) ? false : undefined);
}
