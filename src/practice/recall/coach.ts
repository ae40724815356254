/**
 * Recalling a node with a coach: he judges every answer, settles what was said well enough or given up, and asks on. A
 * recall is stored turn by turn, so that it can be left and taken up again. Each answer of the model is judged by what
 * the recall has become while he was thinking.
 */
import { askModel } from '../../ai/askModel.ts';
import { recallCoach } from '../../ai/prompts/learning/recallCoach.ts';
import { questionKey } from '../../ai/questionKey.ts';
import { joinWork } from '../../base/joinWork.ts';
import { announceChange } from '../../db/maps/announce.ts';
import { getNode, listChildSummaries } from '../../db/maps/mindmaps.ts';
import { insertRecallAttempt } from '../../db/practice/recallAttempts.ts';
import { getRecallSchedule, lastScoredAt, takeBackRecallScores } from '../../db/practice/recallSchedules.ts';
import {
  endRecall,
  findRunningRecall,
  getRecall,
  insertRecall,
  type StoredRecall,
  updateRecall,
} from '../../db/practice/recallSessions.ts';
import { storeTogether } from '../../db/storeTogether.ts';
import { nowUnixSeconds } from '../../db/time.ts';
import { nodeMaterial } from '../../maps/nodeMaterial.ts';
import { dayStart } from '../../shared/days.ts';
import { log } from '../../shared/log.ts';
import { trimmedText, typedText } from '../../shared/looseValues.ts';
import type { MindmapNode } from '../../shared/records/mindmap.ts';
import type {
  RecallEnd,
  RecallGrade,
  RecallKnowledge,
  RecallProgress,
  RecallSession,
  RecallTurn,
} from '../../shared/records/recall.ts';
import { type CoachReply, judgeRecallTurn, settledOfTurns } from './judge.ts';
import { meanRecallScore, recallAnswerText, recallAspects } from './outcome.ts';
import { buildRecallKnowledge, buildRecallPoints, nodeRecallHint, openingRecallQuestion } from './points.ts';
import { recallRatingFromScore, recordSettledScores, stepNodeRecall } from './schedule.ts';

/** The model is told of it, and ends the recall then. */
const TURN_LIMIT = 24;
const GIVE_UP = '这些我不想了，剩下的你直接告诉我吧';
/** Past midnight somebody may still be at it. */
const LONGEST_PAUSE_MS = 3_600_000;

/** By recall, what the coach is thinking about now. */
const thoughtAbout = new Map<number, string>();
const answers = new Map<string, Promise<RecallProgress>>();
const ends = new Map<number, Promise<RecallEnd>>();

/** A recall as it is now, with its node. */
interface HeldRecall {
  recall: StoredRecall;
  node: MindmapNode;
  knowledge: RecallKnowledge[];
}

export function openRecall(nodeId: number, agentId: number | null): RecallSession {
  const node = requireNode(nodeId);
  const running = findOpenRecall(node);
  const recall = running ?? startRecall(node, agentId);
  const knowledge = buildRecallKnowledge(node, recall.points);
  if (knowledge.length > 0 && recall.turns.length === 0) {
    const question = openingRecallQuestion(node.title, knowledge);
    recall.turns = [{ question, answer: '', feedback: '', lit: [], wrong: [], settled: [] }];
    updateRecall(recall.id, { turns: recall.turns });
  }
  return viewOf({ recall, node, knowledge }, running !== null);
}

/** One in which the node was told on an earlier day is closed once the node is due again: the answers stand there. */
function findOpenRecall(node: MindmapNode): StoredRecall | null {
  const running = findRunningRecall(node.id);
  const isDue = (getRecallSchedule(node.id).next_review ?? 0) <= nowUnixSeconds();
  if (!running || !isDue || !isToldBeforeToday(running, node)) return running;
  // Its scores stay, unlike those of a recall that is dropped.
  endRecall(running.id, 'abandoned');
  return null;
}

function isToldBeforeToday(recall: StoredRecall, node: MindmapNode): boolean {
  const settled = settledOfTurns(recall.turns);
  const isTold =
    settled.some(({ node_id }) => node_id === node.id) ||
    settled.length >= buildRecallKnowledge(node, recall.points).length;
  const today = dayStart(new Date(Date.now() - LONGEST_PAUSE_MS)).getTime() / 1000;
  return isTold && (lastScoredAt(recall) ?? today) < today;
}

/** As it is now, also when it has ended; null when it was dropped. */
export function readRecall(sessionId: number): RecallSession | null {
  const held = findRecall(sessionId);
  return held.recall.status === 'abandoned' ? null : viewOf(held, true);
}

function viewOf(held: HeldRecall, resumed: boolean): RecallSession {
  const { recall, node, knowledge } = held;
  return {
    session_id: recall.id,
    node_id: node.id,
    title: node.title,
    points: recall.points,
    knowledge,
    agent_id: recall.agent_id,
    lit: recall.lit,
    settled: settledOfTurns(recall.turns),
    resumed,
    turns: recall.turns,
    asked: thoughtAbout.get(recall.id) ?? null,
    grade: recall.status === 'graded' ? gradeOf(held) : null,
  };
}

function startRecall(node: MindmapNode, agent_id: number | null): StoredRecall {
  const { id: node_id, mindmap_id } = node;
  return insertRecall({ node_id, mindmap_id, points: buildRecallPoints(node), agent_id });
}

/** It counts for nothing, and the next recall of the node begins anew. */
export function abandonRecall(sessionId: number): void {
  const recall = getRecall(sessionId);
  if (!recall) return;
  storeTogether(() => {
    if (endRecall(sessionId, 'abandoned')) {
      announceChange(takeBackRecallScores(recall.mindmap_id, sessionId));
    }
  });
}

export async function answerRecall(sessionId: number, answer: string): Promise<RecallProgress> {
  const said = typedText(answer);
  const asked = requireRunning(sessionId);
  return joinWork(answers, questionKey([asked, said]), async () => {
    const reply = await thinkAbout(sessionId, said, () => askCoach(asked, said));
    return writeOutcome(sessionId, (running) => {
      const { recall, knowledge } = running;
      const turn = takeTurn(running, { answer: said, question: trimmedText(reply.question) }, reply);
      const settled = settledOfTurns(recall.turns);
      return {
        feedback: turn.feedback,
        new_lit: recall.points.filter(({ id }) => turn.lit.includes(id)),
        new_settled: turn.settled,
        wrong: turn.wrong,
        question: turn.question,
        lit: recall.lit,
        settled,
        done: settled.length >= knowledge.length,
      };
    });
  });
}

/** Tells what is still open, and grades the whole. */
export async function finishRecall(sessionId: number): Promise<RecallEnd> {
  const asked = requireRunning(sessionId);
  return joinWork(ends, sessionId, async () => {
    const isOpen = settledOfTurns(asked.recall.turns).length < asked.knowledge.length;
    const reply = isOpen ? await thinkAbout(sessionId, '', () => askCoach(asked, GIVE_UP)) : null;
    return writeOutcome(sessionId, (running) => {
      const turn = reply && takeTurn(running, { answer: '', question: '' }, reply);
      return { grade: gradeRecall(running), feedback: turn?.feedback ?? '', settled: turn?.settled ?? [] };
    });
  });
}

/** All that follows from an answer is written in one piece; then every page that shows the map hears of its scores. */
function writeOutcome<Outcome>(sessionId: number, write: (running: HeldRecall) => Outcome): Outcome {
  return storeTogether(() => write(requireRunning(sessionId)));
}

/** Keeps a turn with all that follows from it. The recall that is handed in then holds it too. */
function takeTurn(
  { recall, knowledge }: HeldRecall,
  said: Pick<RecallTurn, 'answer' | 'question'>,
  reply: CoachReply,
): RecallTurn {
  const verdict = judgeRecallTurn(reply, recall, knowledge);
  const turn = { ...said, feedback: trimmedText(reply.feedback), ...verdict };
  recall.lit = [...recall.lit, ...turn.lit];
  recall.wrong = [...recall.wrong, ...turn.wrong];
  recall.turns = [...recall.turns, turn];
  const { lit, wrong, turns } = recall;
  updateRecall(recall.id, { lit, wrong, turns });
  announceChange(recordSettledScores(recall.mindmap_id, recall.id, turn.settled));
  for (const { node_id, title, score, source } of turn.settled) {
    const speaker = source === 'him' ? '他自己讲的' : 'AI 揭晓的';
    log.info(`[RecallCoach] 节点 ${node_id}「${title}」落定 ${score} 分（${speaker}）`);
  }
  return turn;
}

function gradeRecall(running: HeldRecall): RecallGrade {
  const { recall, node, knowledge } = running;
  const { rating, score, content, children } = gradeOf(running);
  // The node's own text has moved its schedule on when it was settled.
  if (score === null) stepNodeRecall(node.id, rating);
  const { mindmap_id, turns, wrong } = recall;
  const answer = recallAnswerText(turns);
  const attempt = { node_id: node.id, mindmap_id, rating, answer, content, children };
  endRecall(recall.id, 'graded', insertRecallAttempt(attempt));

  const settled = settledOfTurns(turns);
  const revealed = settled.filter(({ source }) => source === 'ai').length;
  log.info(
    `[RecallCoach] 节点 ${node.id}「${node.title}」收口 ${rating} 档：落定 ${settled.length}/${knowledge.length} 条，其中 AI 揭晓 ${revealed} 条，错处 ${wrong.length} 条`,
  );
  return gradeOf(running);
}

function gradeOf({ recall, node, knowledge }: HeldRecall): RecallGrade {
  const settled = settledOfTurns(recall.turns);
  const score = settled.find(({ node_id }) => node_id === node.id)?.score ?? null;
  return {
    node_id: node.id,
    title: node.title,
    rating: recallRatingFromScore(score ?? meanRecallScore(settled)),
    score,
    ...recallAspects(recall, knowledge),
    thread: '',
    next_review: getRecallSchedule(node.id).next_review,
  };
}

/** Whoever comes back to a recall finds his words on their way. */
async function thinkAbout<Reply>(
  sessionId: number,
  words: string,
  think: () => Promise<Reply>,
): Promise<Reply> {
  thoughtAbout.set(sessionId, words);
  try {
    return await think();
  } finally {
    thoughtAbout.delete(sessionId);
  }
}

async function askCoach({ recall, node, knowledge }: HeldRecall, answer: string): Promise<CoachReply> {
  const { points, lit, turns, agent_id, mindmap_id } = recall;
  const { reply } = await askModel({
    title: '主动回想 · 引导',
    spec: recallCoach,
    payload: {
      node: nodeMaterial(node),
      children: listChildSummaries(node.id).map((child) => ({
        title: child.title,
        content: nodeRecallHint(child),
      })),
      knowledge,
      points: points.map(({ id, kind, text }) => ({ id, kind, text })),
      lit,
      settled: settledOfTurns(turns).map(({ id, score, source }) => ({ id, score, source })),
      turn: turns.length + 1,
      turn_limit: TURN_LIMIT,
      answer,
      history: turns.flatMap(({ answer, feedback, question }) =>
        [
          { from: 'him', text: answer },
          { from: 'you', text: feedback },
          { from: 'you', text: question },
        ].filter(({ text }) => text),
      ),
    },
    agentId: agent_id,
    mindmapId: mindmap_id,
    route: 'recall',
    emptyMessage: '回想引导返回空结果',
  });
  return reply;
}

function requireRunning(sessionId: number): HeldRecall {
  const held = findRecall(sessionId);
  if (held.recall.status !== 'running') throw new Error('这一场回想已经收口了');
  return held;
}

function findRecall(sessionId: number): HeldRecall {
  const recall = getRecall(sessionId);
  if (!recall) throw new Error('这一场回想已经不在了');
  const node = requireNode(recall.node_id);
  return { recall, node, knowledge: buildRecallKnowledge(node, recall.points) };
}

function requireNode(id: number): MindmapNode {
  const node = getNode(id);
  if (!node) throw new Error('这个节点已经不在了');
  return node;
}
