/** Which exam points of a node its cards ask, and cards for those that none asks. */
import { askModel } from '../ai/askModel.ts';
import { coverage } from '../ai/prompts/learning/coverage.ts';
import { questionKey } from '../ai/questionKey.ts';
import { broadcast } from '../base/events.ts';
import { joinWork } from '../base/joinWork.ts';
import { listCoverage, saveCoverage } from '../db/cards/coverage.ts';
import { insertFlashcard, listNodeFlashcards } from '../db/cards/flashcards.ts';
import { learningContextOf } from '../db/cards/learningContext.ts';
import { getNode } from '../db/maps/mindmaps.ts';
import { storeTogether } from '../db/storeTogether.ts';
import { nowUnixSeconds } from '../db/time.ts';
import { nodeMaterial } from '../maps/nodeMaterial.ts';
import { log } from '../shared/log.ts';
import { textOrNumber } from '../shared/looseValues.ts';
import { type CoverageRecord, type Flashcard, MOST_GAPS } from '../shared/records/flashcard.ts';
import type { MindmapNode } from '../shared/records/mindmap.ts';
import { generateForGaps } from './generate.ts';

const MOST_POINTS = 12;

const NO_CARDS_NODE_MESSAGE =
  '这个知识点标了「无需卡片」，不用查缺口，也不用补卡。要恢复就在掌握情况那一行点「需要卡片」。';

const evaluations = new Map<string, Promise<CoverageRecord>>();
const fillings = new Map<string, Promise<Filled>>();

interface Filled {
  cards: Flashcard[];
  gaps: number;
}

export async function evaluate(nodeId: number): Promise<CoverageRecord> {
  const judged = materialOf(requireNode(nodeId));
  return joinWork(evaluations, questionKey(judged), () => judge(nodeId, judged));
}

function materialOf(node: MindmapNode) {
  const cards = listNodeFlashcards(node.id).map(({ front, correct_answer, back }) => ({
    front,
    correct_answer,
    explanation: back,
  }));
  return { node: nodeMaterial(node), cards };
}

async function judge(nodeId: number, judged: ReturnType<typeof materialOf>): Promise<CoverageRecord> {
  const emptyMessage = '覆盖度评估返回空结果';
  const { reply, fields } = await askModel({
    title: '闪卡 · 考点覆盖度评估',
    spec: coverage,
    payload: judged,
    mindmapId: requireNode(nodeId).mindmap_id,
    emptyMessage,
  });
  // Kept as "nothing is missing", it would stand in the way of all cards.
  const lists = [fields.covered, fields.missing].filter((list) => list !== undefined);
  if (lists.length === 0 || !lists.every(isReadable)) throw new Error(emptyMessage);
  requireNode(nodeId);
  // The cards that were judged: one added meanwhile makes the judgement stale.
  const cards_at = judged.cards.length;
  const verdict = normalizeCoverageResult(reply);
  const record = { node_id: nodeId, ...verdict, cards_at, computed_at: nowUnixSeconds() };
  saveCoverage(record);
  const { score, covered, missing } = verdict;
  log.info(
    `[CoverageService] 节点 ${nodeId} 覆盖度 ${score}（考到 ${covered.length} 条、缺 ${missing.length} 条，卡 ${cards_at} 张）`,
  );
  return { ...record, stale: listNodeFlashcards(nodeId).length !== cards_at };
}

/** The cards can be collected at once: whoever has asked may be gone when they are made. */
export async function fillGaps(nodeId: number, collectsCards = false): Promise<Filled> {
  const filled = await addGapCards(nodeId, collectsCards);
  if (filled.cards.length > 0) broadcast('review:changed', { card_id: 0, rating: 0 });
  return filled;
}

/** Without a word to the pages: a whole map is told of once. */
export async function addGapCards(nodeId: number, collected: boolean): Promise<Filled> {
  const key = questionKey([materialOf(requireNode(nodeId)), collected]);
  return joinWork(fillings, key, () => makeGapCards(nodeId, collected));
}

async function makeGapCards(nodeId: number, collected: boolean): Promise<Filled> {
  const [judged] = listCoverage([nodeId]);
  // Earlier versions have kept judgements that they could not read, as empty ones.
  const isJudged = judged && !judged.stale && judged.covered.length + judged.missing.length > 0;
  const { missing } = isJudged ? judged : await evaluate(nodeId);
  const gaps = missing.slice(0, MOST_GAPS);
  if (gaps.length === 0) return { cards: [], gaps: 0 };

  const generated = await generateForGaps({
    node: nodeMaterial(requireNode(nodeId)),
    existingCards: listNodeFlashcards(nodeId),
    gaps,
  });
  requireNode(nodeId);
  const context = learningContextOf(nodeId);
  const cards = storeTogether(() =>
    generated.map(
      ({ nodeId: node_id, questionType: question_type, correctAnswer: correct_answer, ...card }) =>
        insertFlashcard({ ...context, ...card, node_id, question_type, correct_answer, collected }),
    ),
  );
  log.info(`[CoverageService] 节点 ${nodeId} 按 ${gaps.length} 条缺口补出 ${cards.length} 张卡`);
  return { cards, gaps: gaps.length };
}

/** Asked again after every answer of a model, which takes long enough for the learner to change his mind. */
function requireNode(nodeId: number): MindmapNode {
  const node = getNode(nodeId);
  if (!node) throw new Error('这个知识点已经不在了');
  if (node.no_cards) throw new Error(NO_CARDS_NODE_MESSAGE);
  return node;
}

/** A model may find that the covered points weigh less than their share, never more. */
export function normalizeCoverageResult(reply: {
  covered: readonly unknown[];
  missing: readonly unknown[];
  score: unknown;
}): Pick<CoverageRecord, 'covered' | 'missing' | 'score'> {
  const covered = cleanCoverageItems(reply.covered);
  const missing = cleanCoverageItems(reply.missing).filter((point) => !covered.includes(point));
  const points = covered.length + missing.length;
  const share = points === 0 ? 0 : Math.round((covered.length / points) * 100);
  // An empty text is no score, though it converts to 0.
  const score = Number(textOrNumber(reply.score) || Number.NaN);
  const judged = Number.isFinite(score) ? Math.round(score) : share;
  return { covered, missing, score: Math.min(Math.max(judged, 0), share) };
}

/** An empty list says something, one of which nothing can be read doesn't. */
const isReadable = (points: unknown) =>
  Array.isArray(points) && (points.length === 0 || cleanCoverageItems(points).length > 0);

function cleanCoverageItems(items: readonly unknown[]): string[] {
  return items.map(textOrNumber).filter(Boolean).slice(0, MOST_POINTS);
}
