import {
  changeUnanswered,
  deleteCasualSession,
  insertCasualSession,
  listCasualSessions,
  updateCasualSession,
} from '../../db/casualSessions.ts';
import { finishSession, openSession } from '../../maps/chat/finishSession.ts';
import { sendTurn } from '../../maps/chat/sendTurn.ts';
import type { ChannelGroup } from '../../shared/api/desktopApi.ts';
import { asText, trimmedText } from '../../shared/looseValues.ts';
import { requireMindmapId, requireSessionId } from './arguments.ts';

const idOrNull = (value: unknown) => (Number.isInteger(value) ? (value as number) : null);

export const casualHandlers: ChannelGroup<'casual'> = {
  'casual:list': (mindmapId) => listCasualSessions(requireMindmapId(mindmapId)),
  'casual:create': (mindmapId, agentId, lessonId) =>
    insertCasualSession({
      mindmap_id: requireMindmapId(mindmapId),
      agent_id: idOrNull(agentId),
      lesson_id: idOrNull(lessonId),
    }),
  'casual:setLesson': (id, lessonId) =>
    updateCasualSession(requireSessionId(id), { lesson_id: idOrNull(lessonId) }),
  'casual:get': (id) => openSession(requireSessionId(id)),
  'casual:send': (id, text) => sendTurn(requireSessionId(id), asText(text)),
  'casual:takeBackWords': (id, text) => changeUnanswered(requireSessionId(id), asText(text), null),
  'casual:finish': (id) => finishSession(requireSessionId(id)),
  'casual:closeFiled': (id) => void updateCasualSession(requireSessionId(id), { filed: null }),
  'casual:rename': (id, title) => updateCasualSession(requireSessionId(id), { title: trimmedText(title) }),
  'casual:delete': (id) => {
    deleteCasualSession(requireSessionId(id));
    return true;
  },
};
