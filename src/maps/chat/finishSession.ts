/** Files what a casual chat has made clear into its map: the messages since the last time, and only those. */
import { askModel } from '../../ai/askModel.ts';
import { guardProposalMermaid } from '../../ai/deckMermaidGuard.ts';
import { casualFinish } from '../../ai/prompts/learning/casualChat.ts';
import { MARKERS } from '../../ai/prompts/learning/markers.ts';
import { getDefaultProvider } from '../../ai/providers.ts';
import { joinWork } from '../../base/joinWork.ts';
import { getCasualSession, updateCasualSession } from '../../db/casualSessions.ts';
import { listOutline } from '../../db/maps/mindmaps.ts';
import { failureMessage } from '../../db/storageFailure.ts';
import { storeTogether } from '../../db/storeTogether.ts';
import { log } from '../../shared/log.ts';
import type {
  CasualFiling,
  CasualMessage,
  CasualSession,
  OpenCasualSession,
} from '../../shared/records/casual.ts';
import type { ChatMessage } from '../../shared/records/prompt.ts';
import { createReader, NO_MORE_MATERIAL } from '../materialReader.ts';
import { applyNodeChangesWithUndo } from '../nodeChanges.ts';
import { loadNodeDetails, type NodeDetails, renderNodeDetails } from '../nodeDetails.ts';
import { isDecided, type NodeProposal, requireNodeProposals, settleParents } from '../nodeProposals.ts';
import { readNodeReferences } from '../nodeRefs.ts';
import { renderMindmapOverview } from '../outline.ts';
import { learnerMessage, requireCasualSession } from './sendTurn.ts';

const DETAIL_ROUNDS = 3;
const NOT_FILED = '这几处没能落到图上，再按一次「整理进导图」重试';

/** A talk that ended with the companion's words would be gone on with instead of filed. */
const FILE_NOW: ChatMessage = {
  role: 'user',
  content: `${MARKERS.fileTalk}对话到这里为止。把上面这一段里值得留下的内容登记到图上，只交回一个 JSON 对象。`,
};

const underWay = new Map<number, Promise<CasualFiling>>();

export function openSession(sessionId: number): OpenCasualSession | null {
  const session = getCasualSession(sessionId);
  return session && { ...session, isFiling: underWay.has(sessionId) };
}

/** Asked for on two devices at once, the same messages are filed once. */
export function finishSession(sessionId: number): Promise<CasualFiling> {
  return joinWork(underWay, sessionId, async () => {
    const session = requireCasualSession(sessionId);
    const pending = session.messages.length - session.wrapup_count;
    updateCasualSession(sessionId, { filed: null });
    try {
      return await fileMessages(session);
    } catch (error) {
      const failure = failureMessage(error);
      updateCasualSession(sessionId, { filed: { changes: [], pending, version: 0, failure } });
      throw error;
    }
  });
}

async function fileMessages(session: CasualSession): Promise<CasualFiling> {
  const { id, mindmap_id, messages, wrapup_count: from } = session;
  const pending = messages.slice(from);
  const { proposals, details } =
    pending.length > 0 ? await askForProposals(mindmap_id, pending) : { proposals: [], details: new Map() };

  return storeTogether(() => {
    const words = { chat: id, from, to: messages.length, isFiled: true };
    const { changes, version } = applyNodeChangesWithUndo(mindmap_id, proposals, details, words);
    if (proposals.length > 0 && changes.length === 0) throw new Error(NOT_FILED);
    const filed = {
      changes: changes.map(({ type, nodeId, title }) => ({ type, nodeId, title })),
      pending: pending.length,
      version,
      failure: '',
    };
    log.info(
      `[CasualChat] 会话 #${id} 整理：递了 ${pending.length} 句 动卡数=${changes.length} 提案数=${proposals.length}`,
    );
    return {
      session: updateCasualSession(id, { filed })!,
      appliedNodeChanges: changes,
      pendingMessages: pending.length,
    };
  });
}

/** The model may read cards first, and gets its proposals back when they hang nowhere. */
async function askForProposals(
  mindmapId: number,
  pending: readonly CasualMessage[],
): Promise<{ proposals: NodeProposal[]; details: NodeDetails }> {
  const material = [
    { role: 'system' as const, content: renderMindmapOverview(listOutline(mindmapId)) },
    ...pending.map(saidInChat),
  ];
  const reader = createReader<Filing, NodeDetails>({
    material: new Map(),
    most: DETAIL_ROUNDS,
    ask: (details, isLast, sentBack) =>
      ask([...material, ...detailsMessage(details, isLast), FILE_NOW, ...sentBack]),
    fetch: ({ wanted }, details) => loadNodeDetails(mindmapId, wanted, details),
    isEnough: isDecided,
  });
  const filing = await settleParents(await reader.ask(), {
    tag: '[CasualChat] 整理交回的',
    nodes: listOutline(mindmapId),
    proposalsOf: ({ proposals }) => proposals,
    sendBack: ({ fields }, request) =>
      reader.ask({ role: 'assistant', content: JSON.stringify(fields) }, { role: 'user', content: request }),
  });
  if (!isDecided(filing)) throw new Error(NOT_FILED);
  return { proposals: filing.proposals, details: reader.material() };
}

interface Filing {
  fields: Record<string, unknown>;
  proposals: NodeProposal[];
  wanted: (number | string)[];
}

async function ask(messages: ChatMessage[]): Promise<Filing> {
  const answer = await askModel({
    title: 'AI 随聊 · 整理进导图',
    spec: casualFinish,
    messages,
    taskId: null,
    route: 'casual_finish',
    emptyMessage: '整理这一趟模型交回来的是空结果',
    brokenMessage: '整理交回的结构没修好，这段内容没能记到图上',
  });
  const fields = await guardProposalMermaid(answer.fields, { provider: getDefaultProvider() });
  const wanted = readNodeReferences(fields.load_nodes);
  return { fields, proposals: requireNodeProposals(fields.node_proposals, wanted, NOT_FILED), wanted };
}

function saidInChat({ role, content }: CasualMessage): ChatMessage {
  return role === 'assistant' ? { role, content } : learnerMessage(content);
}

function detailsMessage(details: NodeDetails, isLast: boolean): ChatMessage[] {
  const note = '这几张卡片的画布摘要与讲稿正文，是你要查证的内容本身；树里那一行只有标题与 id';
  const content = [
    details.size > 0 && `${MARKERS.nodeDetails}（${note}）\n${renderNodeDetails(details)}`,
    isLast && NO_MORE_MATERIAL,
  ]
    .filter(Boolean)
    .join('\n\n');
  return content ? [{ role: 'user', content }] : [];
}
