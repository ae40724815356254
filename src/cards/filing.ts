/**
 * Files what was said in a round of review into the maps. Each map is done by itself: its changes and the mark on its talks
 * are written together, so that a failure of the next one repeats nothing.
 */
import { askModel } from '../ai/askModel.ts';
import { MARKERS } from '../ai/prompts/learning/markers.ts';
import { reviewSync } from '../ai/prompts/learning/reviewSync.ts';
import { listReviewMessages, markThreadsFiled } from '../db/cards/questions.ts';
import { getMindmap, listOutline } from '../db/maps/mindmaps.ts';
import { failureMessage } from '../db/storageFailure.ts';
import { storeTogether } from '../db/storeTogether.ts';
import { buildDisclosure } from '../maps/disclosure.ts';
import type { KnownCards } from '../maps/knownCards.ts';
import { createReader } from '../maps/materialReader.ts';
import { applyNodeChangesWithUndo } from '../maps/nodeChanges.ts';
import { loadNodeDetails, type NodeDetails, renderNodeDetails } from '../maps/nodeDetails.ts';
import { isDecided, type NodeProposal, requireNodeProposals } from '../maps/nodeProposals.ts';
import { findNodes, readNodeReferences } from '../maps/nodeRefs.ts';
import { renderDisclosedMap } from '../maps/outline.ts';
import { asText } from '../shared/looseValues.ts';
import type { NodeChange } from '../shared/records/learning.ts';
import type { ReviewSync, SyncChange, SyncResult } from '../shared/records/reviewQuestion.ts';
import { gatherTalks, latestTalks, notedTexts, type Talk } from './talks.ts';
import { isBeingFiled, whileFiling } from './threads.ts';

const MORE_OF_THE_MAP = 3;
/** Of one request for more of the map. */
const MOST_REFERENCES = 15;
const NOT_FILED = 'AI 提出的改动没有一处能落到图上';
const NO_MAP = '这个复习对象没有挂在可更新的思维导图上';

export async function syncMindmap(roundId: number): Promise<ReviewSync> {
  const said = listReviewMessages({ round_id: roundId }, true).filter(
    ({ session_id }) => !isBeingFiled(session_id!),
  );
  if (said.length === 0) return { results: [], skipped: [], no_new_threads: true };
  const talks = gatherTalks(said);
  const homeless = talks.filter(({ mindmapId }) => mindmapId === null);
  const mindmapIds = new Set(talks.flatMap(({ mindmapId }) => mindmapId ?? []));
  return whileFiling(threadsOf(talks), async () => {
    const failures: unknown[] = [];
    const results: SyncResult[] = [];
    for (const id of mindmapIds) {
      const own = talks.filter(({ mindmapId }) => mindmapId === id);
      results.push(
        await fileIntoMap(id, own).catch((error) => {
          failures.push(error);
          return { ...untouched(id), failure: failureMessage(error) };
        }),
      );
    }
    // What was done for one map is told, whatever has become of the others.
    if (failures.length > 0 && failures.length === results.length) throw failures[0];
    markThreadsFiled(threadsOf(homeless));
    const skipped = homeless.map(({ card_id, node_id }) => ({ card_id, node_id, reason: NO_MAP }));
    return { results, skipped, no_new_threads: false };
  });
}

const threadsOf = (talks: readonly Talk[]) => talks.flatMap(({ threadIds }) => threadIds);

async function fileIntoMap(mindmapId: number, all: readonly Talk[]): Promise<SyncResult> {
  const talks = latestTalks(all);
  const filing = await askForProposals(mindmapId, talks);
  const filed = isDecided(filing);
  const changes = filed ? writeFiling(mindmapId, talks, filing) : [];
  const count = (type: SyncChange['type']) => changes.filter((change) => change.type === type).length;
  return {
    ...untouched(mindmapId),
    reply: filing.reply,
    counts: { create: count('create'), update: count('update'), move: count('move') },
    changes: firstOfEachNode(changes),
    filed,
    waiting: all.length - talks.length,
    left_out: talks.flatMap(({ leftOut }) => leftOut),
  };
}

function writeFiling(
  mindmapId: number,
  talks: readonly Talk[],
  { proposals, known }: Awaited<ReturnType<typeof askForProposals>>,
): NodeChange[] {
  return storeTogether(() => {
    const words = { threads: threadsOf(talks), isFiled: true };
    const { changes } = applyNodeChangesWithUndo(mindmapId, proposals, known, words);
    if (proposals.length > 0 && changes.length === 0) throw new Error(NOT_FILED);
    return changes;
  });
}

const untouched = (mindmapId: number): SyncResult => ({
  mindmap_id: mindmapId,
  mindmap_title: getMindmap(mindmapId)?.title || `导图 #${mindmapId}`,
  reply: '',
  counts: { create: 0, update: 0, move: 0 },
  changes: [],
  filed: false,
  failure: '',
  waiting: 0,
  left_out: [],
});

function firstOfEachNode(changes: readonly NodeChange[]): SyncChange[] {
  const byNode = new Map<number, SyncChange>();
  for (const { nodeId: node_id, type, title } of changes) {
    if (!byNode.has(node_id)) byNode.set(node_id, { node_id, type, title });
  }
  return [...byNode.values()];
}

interface Filing {
  reply: string;
  proposals: NodeProposal[];
  wanted: unknown[];
}

/** What the model has seen of the map. */
interface Shown {
  nodes: ReadonlySet<number>;
  details: NodeDetails;
}

/** The model sees the part of the map around the talks, and may ask for more of it. */
async function askForProposals(
  mindmapId: number,
  talks: readonly Talk[],
): Promise<Filing & { known: KnownCards }> {
  // Of a node that was talked about itself, the talk tells what stands on it.
  const behindCards = talks.flatMap(({ card_id, nodeId }) => (card_id && nodeId) || []);
  let lastReply = '';
  const reader = createReader<Filing, Shown>({
    material: { nodes: new Set(), details: loadNodeDetails(mindmapId, behindCards) },
    most: MORE_OF_THE_MAP,
    ask: async (shown, isLast) => {
      const { fields } = await askModel({
        title: '复习 · 聊天沉淀导图',
        spec: reviewSync,
        payload: { chat_threads: talks.map(({ payload }) => payload) },
        values: { ...mapAround(mindmapId, talks, shown), allDisclosed: isLast },
        emptyMessage: '导图整理返回空结果',
      });
      lastReply = asText(fields.reply) || lastReply;
      const wanted = readNodeReferences(fields.load_nodes).slice(0, MOST_REFERENCES);
      const proposals = requireNodeProposals(fields.node_proposals, wanted, NOT_FILED);
      return { reply: lastReply, proposals, wanted };
    },
    fetch: ({ wanted }, shown) => {
      const found = findNodes(wanted, listOutline(mindmapId));
      const nodes = new Set([...shown.nodes, ...found]);
      const details = loadNodeDetails(mindmapId, found, shown.details);
      const isNew = nodes.size > shown.nodes.size || details !== shown.details;
      return isNew ? { nodes, details } : shown;
    },
    isEnough: isDecided,
  });
  const filing = await reader.ask();
  return { ...filing, known: new Map([...talks.flatMap(notedTexts), ...reader.material().details]) };
}

function mapAround(mindmapId: number, talks: readonly Talk[], { nodes, details }: Shown) {
  const discussed = talks.flatMap(({ nodeId }) => nodeId ?? []);
  const disclosure = buildDisclosure(listOutline(mindmapId), new Set([...discussed, ...nodes]));
  const { total, hidden } = disclosure;
  return {
    total,
    hidden,
    skeleton: [renderDisclosedMap(disclosure), detailsBlock(details)].filter(Boolean).join('\n\n'),
  };
}

/** What stands on the nodes that the model may add to. */
function detailsBlock(details: NodeDetails): string {
  return details.size > 0 ? `${MARKERS.nodeDetails}\n${renderNodeDetails(details)}` : '';
}
