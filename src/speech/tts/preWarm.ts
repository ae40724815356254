/** Makes the narration of a teaching turn while its answer is still on the way to the page. */
import { getDecks, listLightNodes } from '../../db/maps/opening.ts';
import { errorMessage } from '../../shared/errorMessage.ts';
import { log } from '../../shared/log.ts';
import { flattenSegments } from '../../shared/playback/position.ts';
import {
  type PlaybackRequest,
  type PlaybackSource,
  type PlaybillEntry,
  type PlayedChange,
  playedNodes,
  turnPlaybackScript,
} from '../../shared/playback/script.ts';
import { ttsConfigView } from './config.ts';
import { warmTts } from './speech.ts';

const PREWARM_WORKERS = 4;
const PREWARM_FAILURE_LIMIT = 4;

/** What of a turn's result decides what will be heard. */
export interface SpokenTurn {
  /** Null when the tutor said nothing, as when a session is resumed. */
  reply: {
    content: string;
    playbackText?: string;
    playbackSource?: PlaybackSource;
    playbill?: readonly PlaybillEntry[] | null;
  } | null;
  appliedNodeChanges?: readonly PlayedChange[];
  session: { mindmap_id: number | null; agent_id: number | null };
}

/** Goes on by itself and never fails: what is missing is made when it is played. */
export function preWarmPlayback(turn: SpokenTurn): void {
  try {
    const sentences = spokenSentences(turn);
    if (sentences.length > 0) void warmAll(sentences, turn.session.agent_id);
  } catch (error) {
    log.warn('[PlaybackPreWarm] 口播没备成:', errorMessage(error));
  }
}

/** The same sentences as the page will ask for, each once. */
function spokenSentences({ reply, appliedNodeChanges = [], session }: SpokenTurn): string[] {
  if (!reply || !ttsConfigView().ready) return [];
  const request: PlaybackRequest = {
    text: reply.playbackText?.trim() || reply.content.trim(),
    changes: appliedNodeChanges,
    source: reply.playbackSource ?? 'slides',
    script: reply.playbill ?? null,
  };
  const nodes = session.mindmap_id === null ? [] : listLightNodes(session.mindmap_id);
  const byKey = new Map(nodes.map((node) => [String(node.id), node]));
  // A large map takes a third of a second to read with all its decks.
  for (const { id, description } of getDecks(playedNodes(request).map(Number))) {
    const node = byKey.get(String(id));
    if (node) byKey.set(String(id), { ...node, description });
  }
  return [...new Set(flattenSegments(turnPlaybackScript(request, byKey).steps))];
}

async function warmAll(sentences: string[], agentId: number | null): Promise<void> {
  let next = 0;
  let ready = 0;
  let failuresInARow = 0;
  const work = async () => {
    while (next < sentences.length) {
      if (await warmTts(sentences[next++]!, agentId)) {
        ready++;
        failuresInARow = 0;
      } else if (++failuresInARow >= PREWARM_FAILURE_LIMIT) next = sentences.length;
    }
  };
  await Promise.all(Array.from({ length: Math.min(PREWARM_WORKERS, sentences.length) }, work));
  log.info(`[PlaybackPreWarm] 这一回合的口播备好了 ${ready}/${sentences.length} 段`);
}
