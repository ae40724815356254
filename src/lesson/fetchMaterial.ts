/** What the tutor sends for before he answers: other lessons of the course, cards of the map, passages of other documents. */
import { sentSource } from '../ai/prompts/sentSource.ts';
import { loadNodeDetails } from '../maps/nodeDetails.ts';
import { log } from '../shared/log.ts';
import type { FetchedMaterial, TurnInput } from './context.ts';
import { turnPage } from './courseOverview.ts';
import { searchKnowledge } from './knowledge.ts';
import type { WantedMaterial } from './teachingTurn.ts';

/** Gives the same material when the tutor has all of it before him. */
export async function fetchMaterial(
  { session, sourceText, courseLessons }: Omit<TurnInput, 'fetched'>,
  { overview: wantedPage, nodes, search }: WantedMaterial,
  fetched: FetchedMaterial,
  round: number,
): Promise<FetchedMaterial> {
  const overview = turnPage(courseLessons.length, fetched.overview, wantedPage);
  const nodeDetails = loadNodeDetails(session.mindmap_id, nodes, fetched.nodeDetails);
  const passages = search
    ? await searchKnowledge(session.course_id, search, fetched.passages, sentSource(sourceText))
    : fetched.passages;
  const isKnown =
    overview === fetched.overview && nodeDetails === fetched.nodeDetails && passages === fetched.passages;
  if (isKnown) return fetched;
  log.info(
    `[LearningController] 模型要材料（第 ${round} 轮）：overview page ${overview.page} (size ${overview.size}), load_nodes=${nodes.length}, search_kb=${search ? `「${search}」` : '—'}`,
  );
  return { overview, nodeDetails, passages };
}
