import { askModel } from '../ai/askModel.ts';
import { nodeProposer } from '../ai/prompts/learning/nodeProposer.ts';
import { sentSource } from '../ai/prompts/sentSource.ts';
import { listLightNodes } from '../db/maps/opening.ts';
import type { KnownCards } from '../maps/knownCards.ts';
import { type NodeProposal, readNodeProposals } from '../maps/nodeProposals.ts';
import type { LearningSession, Segment, SessionMessage } from '../shared/records/learning.ts';

const RECENT_MESSAGES = 20;

/** For a tutor who wants to tidy the map and has not said how. The learner may have just told what he wants. */
export async function proposeNodes(
  session: LearningSession,
  segment: Segment,
  answer: string,
): Promise<{ proposals: NodeProposal[]; known: KnownCards }> {
  const { id, course_id, current_lesson_id, current_step_index, mindmap_id } = session;
  const said: SessionMessage[] = [...session.messages, { role: 'user', content: answer }];
  const recent = said.slice(-RECENT_MESSAGES);
  const nodes = mindmap_id === null ? [] : listLightNodes(mindmap_id);
  const { fields } = await askModel({
    title: '学习 · 导图建议',
    spec: nodeProposer,
    payload: {
      segment: { ...segment, source_text: sentSource(segment.source_text) },
      session: {
        id,
        course_id,
        current_lesson_id,
        current_step_index,
        messages: recent.map(({ role, action, content }) => ({ role, action, content })),
      },
      existingNodes: nodes.map(({ id, parent_id, title, content }) => ({ id, parent_id, title, content })),
    },
    emptyMessage: '导图建议器返回空结果',
  });
  // Of a lecture without a summary it has seen the title alone.
  const read = nodes.filter(({ content, description }) => content !== '' || description === '');
  const known = new Map(read.map(({ id, title, content }) => [id, { title, content }]));
  return { proposals: readNodeProposals(fields.operations, true), known };
}
