import { expect, test } from 'vitest';
import { nestListedSiblings, splitBracketList } from './listedSiblings.ts';
import type { NodeProposal } from './nodeProposals.ts';

const create = (title: string, rest: Partial<NodeProposal> = {}): NodeProposal => ({
  type: 'create',
  title,
  parentId: 1,
  ...rest,
});
const nest = (...proposals: NodeProposal[]) =>
  nestListedSiblings(proposals, [{ id: 1, parent_id: null, title: '植物' }]).map(
    ({ title, parentId, parentTitle, teachOrder }) => [title, parentId ?? parentTitle, teachOrder],
  );

const GROUP = '（光合作用 / 呼吸作用）';

test('what a title lists in brackets comes below it, also when it was named first', () => {
  expect(
    nest(
      create('呼吸作用的产物', { teachOrder: 1, parentId: undefined, parentTitle: '植物' }),
      create(GROUP, { teachOrder: 2 }),
      create('别的', { teachOrder: 3 }),
      create('光合作用的场所', { teachOrder: 4 }),
    ),
  ).toEqual([
    [GROUP, 1, 1],
    ['呼吸作用的产物', GROUP, 2],
    ['光合作用的场所', GROUP, 3],
    ['别的', 1, 4],
  ]);
});

test.each([
  ['parts of one character', create('（甲 / 乙）'), create('甲的定义')],
  ['a part that hangs elsewhere', create(GROUP), create('光合作用的场所', { parentId: 2 })],
  ['a single part', create('（光合作用）'), create('光合作用的场所')],
])('%s attract nothing', (_, ...proposals) => {
  expect(nest(...proposals)).toEqual(proposals.map(({ title, parentId }) => [title, parentId, undefined]));
});

test.each([
  ['四个工具（甲（一） / 乙、丙）和别的（丁）', ['甲（一）', '乙', '丙']],
  ['没有合上（甲 / 乙', null],
  ['没有括号', null],
  ['空（ / ）', null],
])('%s lists %o', (title, parts) => expect(splitBracketList(title)).toEqual(parts));
