import type { TurnResult } from '../../shared/records/learning.ts';
import { preferredAgentId } from '../panel/agents.ts';
import type { Workspace } from '../workspace/workspace.ts';

/**
 * Brings the course of a knowledge base to an open map: its class that is under way goes on there, else the first lesson
 * begins. Ends when the tutor has spoken; what he says plays on the map.
 */
export async function startClass({ mindmapId, scope }: Workspace, kbId: number): Promise<TurnResult> {
  const { learning } = desktopAPI;
  const course = await learning.getOrCreateCourse({ kb_id: kbId });
  const classes = await learning.listSessionHistory();
  const open = classes.find(({ course_id, status }) => course_id === course.id && status === 'active');
  const { id, agent_id, messages } = open
    ? (await learning.updateSessionMindmap(open.id, mindmapId))!
    : await learning.createSession(course.id, mindmapId, null, preferredAgentId('learning'));
  scope.playback.setSpeakingAgent(agent_id);
  // One that never came to its first word is no class to go on with.
  const result = await learning.startSession(id, { resume: messages.length > 0 });
  const { reply, appliedNodeChanges } = result;
  if (reply) {
    const { content, playbackSource, playbackText, playbill } = reply;
    scope.playback.request(appliedNodeChanges, content, playbackSource, playbackText, playbill);
  }
  return result;
}
