/** One answer of the tutor, with the material on which it rests. When it lacks what the class needs, it is sent back. */
import { askModel } from '../ai/askModel.ts';
import { guardProposalMermaid } from '../ai/deckMermaidGuard.ts';
import { teachingTurn } from '../ai/prompts/learning/teachingTurn.ts';
import { getDefaultProvider } from '../ai/providers.ts';
import { runTracked } from '../ai/tasks.ts';
import { createReader } from '../maps/materialReader.ts';
import { loadNodeDetails } from '../maps/nodeDetails.ts';
import { isDecided, settleParents } from '../maps/nodeProposals.ts';
import { log } from '../shared/log.ts';
import { isRecord, trimmedText } from '../shared/looseValues.ts';
import type { ChatMessage } from '../shared/records/prompt.ts';
import { buildContextSegments, type FetchedMaterial, type TurnInput, takenBackCards } from './context.ts';
import { FIRST_PAGE } from './courseOverview.ts';
import { fetchMaterial } from './fetchMaterial.ts';
import { SCRIPT_RETRY_NOTE } from './instructions.ts';
import { NO_PASSAGES } from './knowledge.ts';
import { type TeachingTurn, type TutorAnswer, toTeachingTurn } from './teachingTurn.ts';

const TITLE = '学习 · 教学回合';
const MAX_MATERIAL_ROUNDS = 8;

export async function runTurn(
  question: Omit<TurnInput, 'fetched'>,
): Promise<{ turn: TeachingTurn; fetched: FetchedMaterial }> {
  const { session, lesson, steps, stepIndex, mindmapNodes } = question;
  const tutor = createReader<ReadAnswer, FetchedMaterial>({
    material: {
      overview: FIRST_PAGE,
      nodeDetails: loadNodeDetails(session.mindmap_id, takenBackCards(session)),
      passages: NO_PASSAGES,
    },
    most: MAX_MATERIAL_ROUNDS,
    ask: (fetched, isLast, sentBack) =>
      callTurn(session.agent_id, [...buildContextSegments({ ...question, fetched }, isLast), ...sentBack]),
    fetch: ({ turn }, fetched, round) => fetchMaterial(question, turn.wanted, fetched, round),
    isEnough: ({ turn: { reply, wanted, nodeProposals: proposals } }) =>
      isDecided({ proposals, wanted: reply || !wanted.search ? wanted.nodes : [wanted.search] }),
  });
  /** Null when nothing better comes. The answer has taken minutes, and it can be taught from. */
  const sendBack = async (answer: ReadAnswer, request: string) => {
    const said = JSON.stringify(answer.fields);
    try {
      const next = await tutor.ask({ role: 'assistant', content: said }, { role: 'user', content: request });
      if (Array.isArray(next.fields.node_proposals)) return next;
    } catch (error) {
      log.warn('[LearningOrchestrator] 重问没有成功，沿用前一份回答:', error);
    }
    return null;
  };

  let answer = await tutor.ask();
  if (lacksScript(answer.fields)) {
    log.info('[LearningOrchestrator] explain 回合的 slides 缺 steps，重试一次补齐分步讲稿');
    answer = (await sendBack(answer, SCRIPT_RETRY_NOTE)) ?? answer;
  }
  answer = await settleParents(answer, {
    tag: '[LearningOrchestrator]',
    nodes: mindmapNodes,
    proposalsOf: ({ turn }) => turn.nodeProposals,
    sendBack: async (given, request) => {
      const next = await sendBack(given, request);
      return next && withNewProposals(given, next);
    },
  });
  const { turn } = answer;
  log.info(
    `[LearningController] lesson=${lesson.id}「${lesson.title}」第 ${stepIndex + 1}/${steps.length} 步 action=${turn.action} replyLen=${turn.reply.length} reason=${turn.reason}`,
  );
  return { turn, fetched: tutor.material() };
}

interface ReadAnswer extends TutorAnswer {
  turn: TeachingTurn;
}

const readAnswer = (answer: TutorAnswer): ReadAnswer => ({ ...answer, turn: toTeachingTurn(answer) });

/** Only the proposals were asked for again: whatever else is missing now was said before. */
function withNewProposals(before: ReadAnswer, { fields, logId }: ReadAnswer): ReadAnswer {
  const { action, reply } = before.fields;
  return readAnswer({ fields: { ...before.fields, ...fields, action, reply }, logId });
}

/** Prose is as good an answer as any: the tutor has said something. */
function callTurn(agentId: number | null, messages: ChatMessage[]): Promise<ReadAnswer> {
  return runTracked('learning', TITLE, async (taskId) => {
    const { fields, logId } = await askModel({
      title: TITLE,
      spec: teachingTurn,
      messages,
      agentId,
      taskId,
      proseField: 'reply',
      emptyMessage: '教学回合返回空结果',
      brokenMessage: '教学回合的 JSON 没修好，这一回合没有讲稿',
    });
    const guarded = await guardProposalMermaid(fields, { provider: getDefaultProvider(), taskId });
    return readAnswer({ fields: guarded, logId });
  });
}

/** Without a script a page could only be read out word by word. */
function lacksScript({ action = 'explain', node_proposals: proposals }: TutorAnswer['fields']): boolean {
  if (action !== 'explain' || !Array.isArray(proposals)) return false;
  const slides = proposals.flatMap((proposal) => (Array.isArray(proposal?.slides) ? proposal.slides : []));
  return slides
    .filter(isRecord)
    .some(({ steps }) => !Array.isArray(steps) || !steps.some((step) => trimmedText(step?.say)));
}
