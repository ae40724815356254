import { type NodeProposal, readNodeProposals } from '../maps/nodeProposals.ts';
import { readNodeReferences } from '../maps/nodeRefs.ts';
import { asText, isNumber, trimmedText } from '../shared/looseValues.ts';
import { TEACHING_ACTIONS } from '../shared/records/learning.ts';
import type { OverviewPage } from './courseOverview.ts';

/** What the tutor does in one turn, as far as it can be read from his reply. */
export interface TeachingTurn {
  /** One of the eight, or whatever the model made up. */
  action: string;
  reply: string;
  isCorrect: boolean;
  /** Absent when the model didn't say. */
  stepCompleted?: boolean;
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
  const { load_page: page, load_page_size: size, step_completed: stepCompleted } = fields;
  const reply = asText(fields.reply);
  return {
    action: trimmedText(fields.action) || (SPEAKER_TAG.exec(reply)?.[1] ?? 'explain'),
    reply: reply.replace(SPEAKER_TAG, ''),
    // Some models leave the judgement out, and say only that the step is done.
    isCorrect: fields.correctness ? fields.correctness === 'correct' : stepCompleted === true,
    ...(typeof stepCompleted === 'boolean' && { stepCompleted }),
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
