/** One exchange of a casual chat: the learner's words go to the model with the map as the chat remembers it. */
import { askModel } from '../../ai/askModel.ts';
import { casualTurn } from '../../ai/prompts/learning/casualChat.ts';
import { MARKERS } from '../../ai/prompts/learning/markers.ts';
import { sentSource } from '../../ai/prompts/sentSource.ts';
import { lessonSourceText } from '../../course/lessonSource.ts';
import { renderLessonPlan } from '../../course/plan/render.ts';
import {
  appendCasualMessages,
  changeUnanswered,
  getCasualSession,
  updateCasualSession,
} from '../../db/casualSessions.ts';
import { getLesson } from '../../db/course/lessons.ts';
import { listOutline } from '../../db/maps/mindmaps.ts';
import { failureMessage, noteEnd } from '../../db/storageFailure.ts';
import { nowUnixSeconds } from '../../db/time.ts';
import { log } from '../../shared/log.ts';
import { trimmedText } from '../../shared/looseValues.ts';
import type { CasualMessage, CasualSession, CasualTurn } from '../../shared/records/casual.ts';
import type { ChatMessage } from '../../shared/records/prompt.ts';
import { countOutlineNodes, renderMindmapOutline } from '../outline.ts';

const NO_REPLY = '随聊这一回合模型交回来的是空结果';

/** The page from which the words came may be gone when the answer comes, or when none does. */
export async function sendTurn(sessionId: number, text: string): Promise<CasualTurn> {
  requireCasualSession(sessionId);
  updateCasualSession(sessionId, { unanswered: { text, failure: null }, filed: null });
  try {
    return await answer(sessionId, text);
  } catch (error) {
    const failure = failureMessage(error);
    noteEnd(() => changeUnanswered(sessionId, text, { text, failure }));
    throw error;
  }
}

async function answer(sessionId: number, text: string): Promise<CasualTurn> {
  const session = requireCasualSession(sessionId);
  const { mindmap_id, messages, agent_id } = session;
  const memory = memoryOf(messages) ?? renderMindmapOutline(listOutline(mindmap_id));
  const { reply, logId } = await askModel({
    title: 'AI 随聊 · 回合',
    spec: casualTurn,
    messages: [
      { role: 'system', content: memoryBlock(memory) },
      ...lessonBlocks(session),
      ...messages.map(saidBefore),
      learnerMessage(text),
    ],
    agentId: agent_id,
    taskId: null,
    route: 'casual_chat',
    proseField: 'reply',
    emptyMessage: NO_REPLY,
    brokenMessage: '随聊这一回合的 JSON 没修好，话没能说出口',
  });
  const content = trimmedText(reply.reply);
  const title = trimmedText(reply.session_title);
  if (!content) throw new Error(NO_REPLY);

  const at = nowUnixSeconds();
  const said: CasualMessage = { role: 'user', content: text, at };
  const answered: CasualMessage = {
    role: 'assistant',
    content,
    ...(title && { sessionTitle: title }),
    // Another exchange may have brought the memory meanwhile.
    ...(!memoryOf(requireCasualSession(sessionId).messages) && { mindmapSnapshot: memory }),
    llmLogId: logId,
    at,
  };
  const stored = appendCasualMessages(sessionId, [said, answered], title ? { title } : {})!;
  log.info(`[CasualChat] 会话 #${sessionId}「${stored.title}」这一回合 replyLen=${content.length}`);
  return { reply: answered, session: stored };
}

export function requireCasualSession(id: number): CasualSession {
  const session = getCasualSession(id);
  if (!session) throw new Error(`随聊会话 #${id} 已经不在了`);
  return session;
}

/** The map as it was when the chat began: what was said about it since stays true, and the requests begin alike. */
function memoryOf(messages: readonly CasualMessage[]): string | undefined {
  return messages.map(({ mindmapSnapshot }) => trimmedText(mindmapSnapshot)).find(Boolean);
}

function memoryBlock(memory: string): string {
  return `${MARKERS.chatMemory}（这张思维导图上的全部节点，一行一个：缩进表示父子层级，# 后是节点 id，除标题与 id 以外不含其它内容；共 ${countOutlineNodes(memory)} 个节点。你们历次会话里攒下来的东西登记在这儿）\n${memory}`;
}

function lessonBlocks({ lesson_id }: CasualSession): ChatMessage[] {
  const lesson = lesson_id === null ? null : getLesson(lesson_id);
  if (!lesson) return [];
  const source = lessonSourceText(lesson);
  return [
    lesson.lesson_plan &&
      `${MARKERS.learnerPlan}（「${lesson.title}」）\n${renderLessonPlan(lesson.lesson_plan)}`,
    source.trim() && `${MARKERS.learnerSource}\n${sentSource(source)}`,
  ].flatMap((content) => (content ? { role: 'system' as const, content } : []));
}

/** The model reads its own answers in the form in which it gives them. */
function saidBefore({ role, content, sessionTitle }: CasualMessage): ChatMessage {
  if (role !== 'assistant') return learnerMessage(content);
  return { role, content: JSON.stringify({ reply: content, session_title: sessionTitle || undefined }) };
}

export function learnerMessage(text: string): ChatMessage {
  return { role: 'user', content: `${MARKERS.learner}\n${text}` };
}
