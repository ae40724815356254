/** The tutor may ask for material before he answers: he gets it, and the same question again. */
import { sentSource } from '../ai/prompts/sentSource.ts';
import { loadNodeDetails } from '../maps/nodeDetails.ts';
import { log } from '../shared/log.ts';
import type { FetchedMaterial, TurnInput } from './context.ts';
import { FIRST_PAGE, turnPage } from './courseOverview.ts';
import { searchKnowledge } from './knowledge.ts';
import { type TeachingTurn, type WantedMaterial, wantsMaterial } from './teachingTurn.ts';
import { runTurn } from './turn.ts';

const MAX_MATERIAL_ROUNDS = 8;

/** Gives the answer with the material on which it rests. */
export async function runTurnWithReask(
  question: Omit<TurnInput, 'fetched'>,
): Promise<{ turn: TeachingTurn; fetched: FetchedMaterial }> {
  const { lesson, steps, stepIndex, courseLessons } = question;
  let input: TurnInput = {
    ...question,
    fetched: { overview: FIRST_PAGE, nodeDetails: new Map(), passages: { text: '', count: 0 } },
  };
  const wantsMore = (turn: TeachingTurn) => wantsMaterial(turn, courseLessons.length, input.fetched.overview);
  let turn = await runTurn(input);
  for (let round = 1; round <= MAX_MATERIAL_ROUNDS && wantsMore(turn); round++) {
    const fetched = await fetchMaterial(input, turn.wanted);
    const { page, size } = fetched.overview;
    const { nodes, search } = turn.wanted;
    log.info(
      `[LearningController] 模型要材料（第 ${round} 轮）：overview page ${page} (size ${size}), load_nodes=${nodes.length}, search_kb=${search ? `「${search}」` : '—'}`,
    );
    input = { ...input, fetched };
    turn = await runTurn(input);
  }
  if (wantsMore(turn)) {
    log.warn(
      `[LearningController] 这一回合要材料要满了 ${MAX_MATERIAL_ROUNDS} 轮还没收敛，按它最后这次输出收尾`,
    );
  }
  log.info(
    `[LearningController] lesson=${lesson.id}「${lesson.title}」第 ${stepIndex + 1}/${steps.length} 步 action=${turn.action} replyLen=${turn.reply.length} reason=${turn.reason}`,
  );
  return { turn, fetched: input.fetched };
}

async function fetchMaterial(
  { session, sourceText, courseLessons, fetched }: TurnInput,
  { overview, nodes, search }: WantedMaterial,
): Promise<FetchedMaterial> {
  return {
    overview: turnPage(courseLessons.length, fetched.overview, overview),
    nodeDetails: loadNodeDetails(session.mindmap_id, nodes, fetched.nodeDetails),
    passages: search
      ? await searchKnowledge(session.course_id, search, fetched.passages, sentSource(sourceText))
      : fetched.passages,
  };
}
