/** What a reply of the coach counts for. Models repeat themselves and make ids up: only what is new and known does. */
import type { ReplyTo } from '../../ai/prompts/learning/learningSpec.ts';
import type { recallCoach } from '../../ai/prompts/learning/recallCoach.ts';
import type { StoredRecall } from '../../db/practice/recallSessions.ts';
import { textOrNumber, trimmedText } from '../../shared/looseValues.ts';
import type {
  RecallKnowledge,
  RecallMistake,
  RecallSettlement,
  RecallTurn,
} from '../../shared/records/recall.ts';

const FULL_SCORE = 10;
const MOST_MISTAKES = 20;

export type CoachReply = ReplyTo<typeof recallCoach>;

/** Every knowledge counts once, as it was settled first. */
export function settledOfTurns(turns: readonly RecallTurn[]): RecallSettlement[] {
  const settled = new Map<string, RecallSettlement>();
  for (const each of turns.flatMap((turn) => turn.settled)) {
    if (!settled.has(each.id)) settled.set(each.id, each);
  }
  return [...settled.values()];
}

export function judgeRecallTurn(
  reply: Pick<CoachReply, 'lit' | 'mastered' | 'given_up' | 'wrong'>,
  { points, lit, turns }: Pick<StoredRecall, 'points' | 'lit' | 'turns'>,
  knowledge: readonly RecallKnowledge[],
): Pick<RecallTurn, 'lit' | 'told' | 'wrong' | 'settled'> {
  const open = new Map(knowledge.map((each) => [each.id, each]));
  for (const { id } of settledOfTurns(turns)) open.delete(id);
  const settle = (id: string, outcome: Pick<RecallSettlement, 'score' | 'source' | 'ok' | 'gap'>) => {
    const known = open.get(id);
    open.delete(id);
    return known ? { id, node_id: known.node_id, title: known.title, ...outcome } : [];
  };
  const mastered = reply.mastered.flatMap((id) =>
    settle(textOrNumber(id), { score: FULL_SCORE, source: 'him', ok: '', gap: '' }),
  );
  const revealed = reply.given_up.flatMap((given) => {
    const score = readScore(given.score);
    if (score === null) return [];
    const [ok, gap] = [trimmedText(given.ok), trimmedText(given.gap)];
    return settle(textOrNumber(given.id), { score, source: 'ai', ok, gap });
  });
  const partsOf = (settled: readonly RecallSettlement[]) =>
    settled.flatMap(({ id }) => knowledge.find((each) => each.id === id)!.parts);
  const said = [
    ...reply.lit.map(textOrNumber).filter((id) => points.some((point) => point.id === id)),
    ...partsOf(mastered),
  ];
  const isNew = (id: string) => !lit.includes(id);
  const told = partsOf(revealed).filter((id) => isNew(id) && !said.includes(id));
  return {
    lit: [...new Set([...said.filter(isNew), ...told])],
    told,
    wrong: readMistakes(reply.wrong, knowledge),
    settled: [...mastered, ...revealed],
  };
}

function readScore(value: unknown): number | null {
  // An empty text is no score, though it converts to 0.
  const score = Number(textOrNumber(value) || Number.NaN);
  return Number.isInteger(score) && score >= 0 && score <= FULL_SCORE ? score : null;
}

function readMistakes(list: CoachReply['wrong'], knowledge: readonly RecallKnowledge[]): RecallMistake[] {
  return list
    .map(({ said, correct, point }) => ({
      said: trimmedText(said),
      correct: trimmedText(correct),
      point: knowledge.find(({ id }) => id === trimmedText(point))?.id ?? '',
    }))
    .filter(({ said, correct }) => said && correct)
    .slice(0, MOST_MISTAKES);
}
