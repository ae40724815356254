/*
 * Turns a tutor message that was stored as raw JSON back into a readable one and carries out the
 * map changes in it. The text is parsed first as it stands, and goes to the model if that fails.
 * Since this can take a while, the session is read again before writing, and the result replaces
 * the message at the same place.
 */
import { guardProposalMermaid } from '../ai/deckMermaidGuard.ts';
import { extractJsonObject } from '../ai/jsonSalvage.ts';
import { teachingTurn } from '../ai/prompts/learning/teachingTurn.ts';
import { getDefaultProvider } from '../ai/providers.ts';
import { repairJson } from '../ai/repairJson.ts';
import { runTracked } from '../ai/tasks.ts';
import { changeMessages, getSession } from '../db/sessions.ts';
import { storeTogether } from '../db/storeTogether.ts';
import { writtenCards } from '../maps/knownCards.ts';
import { applyNodeChangesWithUndo } from '../maps/nodeChanges.ts';
import { renderMathAsText } from '../shared/mathText.ts';
import type { LearningSession, NodeChange, SessionMessage } from '../shared/records/learning.ts';
import { looksLikeTurnJson } from '../shared/turnJson.ts';
import { broughtChanges } from './messages.ts';
import { composeMessage } from './playScript.ts';
import { type TeachingTurn, toTeachingTurn } from './teachingTurn.ts';

type Repaired =
  { message: SessionMessage; appliedNodeChanges: NodeChange[]; mindmapId: number | null } | { error: string };

const GONE = { error: '这节课的记录找不到了，刷新一下再看' };

/** Makes of a stored reply in raw JSON what the tutor had meant: his words, and his changes of the map. */
export async function repairTurnMessage(sessionId: number, index: number): Promise<Repaired> {
  const session = getSession(sessionId);
  if (!session) return GONE;
  const broken = session.messages[index];
  if (broken?.role !== 'assistant') return { error: '这条不是老师说的话，点「撤回」可以删掉它' };
  // Plain words are turned away here, so a message that is already repaired doesn't have its map
  // changes applied again.
  if (!looksLikeTurnJson(broken.content)) return { error: '这一条本来就是话，不用修' };
  const turn = await readStoredTurn(broken.content);
  if (!turn) return { error: '这一句没能修好，再点一次「修复」' };

  // The learner may have taken messages back or repaired this one during the wait. The same
  // content at the same place shows that the index still points to the right message; nothing is
  // awaited between this check and the write.
  const now = getSession(sessionId);
  if (!now) return GONE;
  if (now.messages[index]?.content !== broken.content) return { error: '这段记录在这期间变了，刷新一下再看' };
  return storeTogether(() => writeRepaired(now, index, turn));
}

function writeRepaired(session: LearningSession, index: number, turn: TeachingTurn): Repaired {
  const { id, messages, mindmap_id: mindmapId } = session;
  const broken = messages[index]!;
  // Counts just the messages before this one, which is what the tutor could have known when he
  // spoke.
  const known = writtenCards(messages.slice(0, index));
  const applied = applyNodeChangesWithUndo(mindmapId, turn.nodeProposals, known);
  const { changes } = applied;
  // Later entries win: the old message comes first, so what isn't replaced, such as its step,
  // stays. The old log id is kept when the text was read without the model.
  const message: SessionMessage = {
    ...broken,
    ...composeMessage(mindmapId, turn, renderMathAsText(turn.reply).trim(), changes),
    action: turn.action,
    ...broughtChanges(messages, applied),
    llmLogId: turn.logId ?? broken.llmLogId,
  };
  changeMessages(id, (stored) => stored.with(index, message));
  return { message, appliedNodeChanges: changes, mindmapId };
}

/** Asks the model only for what can't be read as it stands. */
async function readStoredTurn(text: string): Promise<TeachingTurn | null> {
  // Valid JSON costs no request and leaves no log, hence the null logId. A null from here on means
  // that the model's answer was unusable too, and nothing is written.
  const fields = extractJsonObject(text, teachingTurn.schema);
  if (fields) return toTeachingTurn({ fields, logId: null });
  return runTracked('learning', '学习 · 修复讲稿', async (taskId) => {
    const { value, logId } = await repairJson(text, teachingTurn.schema, taskId);
    if (!value) return null;
    const guarded = await guardProposalMermaid(value, { provider: getDefaultProvider(), taskId });
    return toTeachingTurn({ fields: guarded, logId });
  });
}
