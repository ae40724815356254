/** The changes of a map that a model proposes: how they are read, and which of them it must think over again. */
import { readModelSlides } from '../ai/modelSlides.ts';
import { MARKERS } from '../ai/prompts/learning/markers.ts';
import type { Slide } from '../shared/deck.ts';
import { log } from '../shared/log.ts';
import { isRecord, trimmedText } from '../shared/looseValues.ts';
import type { OutlineNode } from '../shared/records/mindmap.ts';
import { titleKey } from '../shared/titleKey.ts';

const OPERATIONS = ['create', 'update', 'move'] as const;
const ISSUES_TOLD = 6;
const PARENT_REASKS = 2;

export interface NodeProposal {
  type: (typeof OPERATIONS)[number];
  nodeId?: number;
  /** A text names no node. */
  parentId?: number | string;
  parentTitle?: string;
  title: string;
  content?: string;
  slides?: readonly Slide[];
  /** Markdown, in place of slides. */
  description?: string;
  teachOrder?: number;
}

/**
 * Models fill in fields that they don't need: blank texts and the id 0 count as absent. The tutor's parent ids are taken
 * as he gives them, so that he can be told which of them names no card; of others only numbers count.
 */
export function readNodeProposals(value: unknown, fromTutor = false): NodeProposal[] {
  if (!Array.isArray(value)) return [];
  return value.filter(isRecord).flatMap((item) => {
    const type = [item.type, item.op, item.action].find(isOperation);
    if (!type) return [];
    return {
      type,
      nodeId: readId(item.node_id),
      parentId: (fromTutor && trimmedText(item.parent_id)) || readId(item.parent_id),
      parentTitle: trimmedText(item.parent_title) || undefined,
      title: trimmedText(item.title),
      content: trimmedText(item.content) || undefined,
      slides: readModelSlides(item.slides) ?? undefined,
      description: trimmedText(item.description) || undefined,
      teachOrder: Number.isFinite(item.teach_order) ? (item.teach_order as number) : undefined,
    };
  });
}

/**
 * For what counts as filed afterwards: only an empty list means that nothing is to change. Who wants to read more first may
 * leave it out.
 */
export function requireNodeProposals(
  value: unknown,
  wanted: readonly unknown[],
  problem: string,
): NodeProposal[] {
  const proposals = readNodeProposals(value);
  const isLeftOpen = Array.isArray(value) ? value.length === 0 : wanted.length > 0;
  if (proposals.length === 0 && !isLeftOpen) throw new Error(problem);
  return proposals;
}

/** An answer that only wants to read more is no "nothing to change". */
export function isDecided({
  proposals,
  wanted,
}: {
  proposals: readonly NodeProposal[];
  wanted: readonly unknown[];
}): boolean {
  return proposals.length > 0 || wanted.length === 0;
}

const isOperation = (value: unknown): value is NodeProposal['type'] =>
  (OPERATIONS as readonly unknown[]).includes(value);

const readId = (value: unknown) => (typeof value === 'number' && value !== 0 ? value : undefined);

/** What is wrong with the parents that the proposals name, in words for the model. */
export function checkProposalParents(
  proposals: readonly NodeProposal[],
  nodes: readonly OutlineNode[],
): string[] {
  const root = nodes.find((node) => node.parent_id === null);
  if (!root || nodes.length < 2) return [];
  const created = proposals.filter(({ type }) => type === 'create');
  const titles = new Set([...nodes, ...created].map(({ title }) => titleKey(title)));
  const issue = ({ type, title, parentId, parentTitle }: NodeProposal) => {
    if (type === 'update') return [];
    const misplaced = `会被挂到根节点 ${root.id} 下`;
    if (parentId !== undefined) {
      if (nodes.some((node) => node.id === parentId)) return [];
      return `"${title}" 的 parent_id=${parentId} 在导图里不存在，${misplaced}。父节点只能取${MARKERS.mapOverview}里出现的 id。`;
    }
    if (parentTitle !== undefined) {
      if (titles.has(titleKey(parentTitle))) return [];
      return `"${title}" 的 parent_title="${parentTitle}" 在导图里找不到同名节点（和同批新建的标题也不一致），${misplaced}。parent_title 必须逐字照抄大纲里的标题，或同批次里你自己新建的那条标题。`;
    }
    if (type === 'move') return [];
    return `create "${title}" 没有 parent_id / parent_title，系统会把它挂到根节点 ${root.id} 下——根节点是整张导图，不允许挂知识。`;
  };
  return proposals.flatMap(issue).slice(0, ISSUES_TOLD);
}

interface Settling<Answer> {
  /** Opens the line in the log. */
  tag: string;
  nodes: readonly OutlineNode[];
  proposalsOf: (answer: Answer) => readonly NodeProposal[];
  /** Null when nothing better comes. */
  sendBack: (answer: Answer, request: string) => Promise<Answer | null>;
}

/** Sends an answer back whose cards would hang nowhere, twice at most. */
export async function settleParents<Answer>(
  answer: Answer,
  { tag, nodes, proposalsOf, sendBack }: Settling<Answer>,
): Promise<Answer> {
  let settled = answer;
  for (let round = 0; round < PARENT_REASKS; round++) {
    const issues = checkProposalParents(proposalsOf(settled), nodes);
    if (issues.length === 0) break;
    log.warn(`${tag} node_proposals 有 ${issues.length} 处父节点无法解析，重问一轮：${issues[0]}`);
    const next = await sendBack(settled, renderParentIssues(issues));
    if (!next) break;
    settled = next;
  }
  return settled;
}

export function renderParentIssues(issues: readonly string[]): string {
  return `${MARKERS.parentIssues}
${issues.map((issue, index) => `${index + 1}. ${issue}`).join('\n')}

这一批改动一条也没有应用。重新给出完整的 \`node_proposals\`，只改正父节点，每条的 \`slides\` 照原样写全；其他字段照旧，不改动。每条 create 的 \`parent_id\` 取自${MARKERS.mapOverview}里的 id，\`parent_title\` 逐字照抄那棵树里的标题，或同一批里新建的标题（父节点排在前面）。找不到合适的父节点，就先用 \`load_nodes\` 核对，不要挂到根节点下。`;
}
