/** What is kept of a recall when it ends. */
import type { StoredRecall } from '../../db/practice/recallSessions.ts';
import type {
  RecallAspect,
  RecallGrade,
  RecallKnowledge,
  RecallSettlement,
  RecallTurn,
} from '../../shared/records/recall.ts';

/** 0 when nothing was settled. */
export function meanRecallScore(settled: readonly RecallSettlement[]): number {
  const sum = settled.reduce((total, { score }) => total + score, 0);
  return Math.round(sum / Math.max(settled.length, 1));
}

export function recallAspects(
  { points, lit, wrong, turns }: Pick<StoredRecall, 'points' | 'lit' | 'wrong' | 'turns'>,
  knowledge: readonly RecallKnowledge[],
): Pick<RecallGrade, 'content' | 'children'> {
  const told = turns.flatMap((turn) => turn.told ?? []);
  const isRecalled = (id: string) => lit.includes(id) && !told.includes(id);
  const isOfChild = (id: string) => knowledge.some((each) => each.id === id && each.kind === 'child');
  const aspect = (ofChildren: boolean): RecallAspect => {
    const own = points.filter(({ kind }) => (kind === 'child') === ofChildren);
    const texts = (recalled: boolean) =>
      own.filter(({ id }) => isRecalled(id) === recalled).map(({ text }) => text);
    return {
      recalled: texts(true),
      missed: texts(false),
      wrong: wrong.filter(({ point }) => isOfChild(point) === ofChildren),
    };
  };
  return { content: aspect(false), children: aspect(true) };
}

/** The talk in the order of time: each question was asked after the answer of its turn. */
export function recallAnswerText(turns: readonly RecallTurn[]): string {
  return turns
    .flatMap(({ answer, question }) => [answer && `答：${answer}`, question && `问：${question}`])
    .filter(Boolean)
    .join('\n');
}
