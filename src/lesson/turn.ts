/** One answer of the tutor. When it lacks what the class needs, he is asked for it once more. */
import { askModel } from '../ai/askModel.ts';
import { guardProposalMermaid } from '../ai/deckMermaidGuard.ts';
import { teachingTurn } from '../ai/prompts/learning/teachingTurn.ts';
import { getDefaultProvider } from '../ai/providers.ts';
import { runTracked } from '../ai/tasks.ts';
import { checkProposalParents, renderParentIssues } from '../maps/nodeProposals.ts';
import { log } from '../shared/log.ts';
import { isRecord, trimmedText } from '../shared/looseValues.ts';
import type { ChatMessage } from '../shared/records/prompt.ts';
import { buildContextSegments, type TurnInput } from './context.ts';
import { SCRIPT_RETRY_NOTE } from './instructions.ts';
import { type TeachingTurn, type TutorAnswer, toTeachingTurn, wantsMaterial } from './teachingTurn.ts';

const TITLE = '学习 · 教学回合';
const PARENT_REASKS = 2;

export async function runTurn(input: TurnInput): Promise<TeachingTurn> {
  const context = buildContextSegments(input);
  const ask = (...more: ChatMessage[]) => callTurn(input.session.agent_id, [...context, ...more]);
  /** The same answer when nothing better comes: it has taken minutes, and it can be taught from. */
  const askAgain = async (answer: TutorAnswer, request: string) => {
    const said = JSON.stringify(answer.fields);
    try {
      const next = await ask({ role: 'assistant', content: said }, { role: 'user', content: request });
      if (Array.isArray(next.fields.node_proposals)) return next;
    } catch (error) {
      log.warn('[LearningOrchestrator] 重问没有成功，沿用前一份回答:', error);
    }
    return answer;
  };

  let answer = await ask();
  const first = toTeachingTurn(answer);
  if (wantsMaterial(first, input.courseLessons.length, input.fetched.overview)) return first;

  if (lacksScript(answer.fields)) {
    log.info('[LearningOrchestrator] explain 回合的 slides 缺 steps，重试一次补齐分步讲稿');
    answer = await askAgain(answer, SCRIPT_RETRY_NOTE);
  }
  for (let round = 0; round < PARENT_REASKS; round++) {
    const { nodeProposals } = toTeachingTurn(answer);
    const issues = checkProposalParents(nodeProposals, input.mindmapNodes);
    if (issues.length === 0) break;
    log.info(
      `[LearningOrchestrator] node_proposals 有 ${issues.length} 处父节点无法解析，重问一轮：${issues[0]}`,
    );
    const next = await askAgain(answer, renderParentIssues(issues));
    if (next === answer) break;
    answer = withNewProposals(answer, next);
  }
  return toTeachingTurn(answer);
}

/** Only the proposals were asked for again: whatever else is missing now was said before. */
function withNewProposals(before: TutorAnswer, { fields, logId }: TutorAnswer): TutorAnswer {
  const { action, reply } = before.fields;
  return { fields: { ...before.fields, ...fields, action, reply }, logId };
}

/** Prose is as good an answer as any: the tutor has said something. */
function callTurn(agentId: number | null, messages: ChatMessage[]): Promise<TutorAnswer> {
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
    return { fields: guarded, logId };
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
