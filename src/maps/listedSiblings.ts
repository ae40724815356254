/**
 * Models like to create a card whose title lists its parts, such as "两种反应（光反应 / 暗反应）", and to put the parts beside
 * it. Here they come below it.
 */
import type { OutlineNode } from '../shared/records/mindmap.ts';
import { titleKey } from '../shared/titleKey.ts';
import type { NodeProposal } from './nodeProposals.ts';

const OPENING = '（(「【';
const CLOSING = '）)」】';
const SEPARATORS = '/、,;，；';

export function nestListedSiblings(
  proposals: readonly NodeProposal[],
  nodes: readonly OutlineNode[],
): NodeProposal[] {
  const creates = proposals.filter(({ type }) => type === 'create');
  const groups = creates.filter(({ title }) => listsParts(title));
  const titles = new Map<unknown, string>(nodes.map(({ id, title }) => [id, title]));
  const parentKeys = new Map(creates.map((proposal) => [proposal, parentKey(proposal, titles)]));
  const groupOf = new Map<NodeProposal, NodeProposal>();
  for (const member of creates.filter((proposal) => !groups.includes(proposal))) {
    const group = groups.find(
      (each) => parentKeys.get(each) === parentKeys.get(member) && isPartOf(member.title, each.title),
    );
    if (group) groupOf.set(member, group);
  }
  if (groupOf.size === 0) return [...proposals];

  const ordered = proposals.flatMap((proposal) => {
    if (groupOf.has(proposal)) return [];
    const members = creates.filter((member) => groupOf.get(member) === proposal);
    return [
      proposal,
      ...members.map((member) => ({ ...member, parentId: undefined, parentTitle: proposal.title })),
    ];
  });
  const isNumbered = proposals.some(({ teachOrder }) => teachOrder !== undefined);
  return isNumbered ? ordered.map((proposal, index) => ({ ...proposal, teachOrder: index + 1 })) : ordered;
}

function parentKey({ parentId, parentTitle }: NodeProposal, titles: ReadonlyMap<unknown, string>): string {
  if (parentTitle !== undefined) return titleKey(parentTitle);
  if (parentId === undefined) return '';
  return titleKey(titles.get(parentId) ?? `#${parentId}`);
}

function listsParts(title: string): boolean {
  const signature = bracketSignature(title);
  return (
    OPENING.includes(signature[0] ?? ' ') &&
    signature.includes('/') &&
    (splitBracketList(title)?.length ?? 0) > 1
  );
}

function isPartOf(title: string, groupTitle: string): boolean {
  const parts = splitBracketList(groupTitle)!.map(titleKey);
  return parts.some((part) => part.length > 1 && titleKey(title).startsWith(part));
}

/** The opening brackets and the separators of a title, in order, every separator as "/". */
function bracketSignature(title: string): string {
  return [...title]
    .map((char) => (SEPARATORS.includes(char) ? '/' : OPENING.includes(char) ? char : ''))
    .join('');
}

/** The parts that the first brackets of a title list; null without any. */
export function splitBracketList(title: string): string[] | null {
  const start = [...title].findIndex((char) => OPENING.includes(char));
  const chars = [...title].slice(start);
  const open = chars[0]!;
  const close = CLOSING[OPENING.indexOf(open)]!;
  let depth = 0;
  const end = chars.findIndex((char) => {
    if (char === open) depth++;
    if (char === close) depth--;
    return depth === 0;
  });
  if (start < 0 || end < 0) return null;
  const parts = chars
    .slice(1, end)
    .join('')
    .split(new RegExp(`[${SEPARATORS}]`));
  const named = parts.map((part) => part.trim()).filter(Boolean);
  return named.length > 0 ? named : null;
}
