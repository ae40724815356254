import { expect, test } from 'vitest';
import { checkProposalParents, readNodeProposals, renderParentIssues } from './nodeProposals.ts';

const NODES = [
  { id: 1, parent_id: null, title: '图' },
  { id: 2, parent_id: 1, title: '光反应' },
];

test('tells the model which parents it has named in vain', () => {
  const proposals = readNodeProposals(
    [
      { type: 'create', title: '甲' },
      { type: 'create', title: '乙', parent_id: '#2', parent_title: '光反应' },
      { type: 'create', title: '丙', parent_title: '暗反应' },
      { type: 'create', title: '丁', parent_id: 2 },
      { type: 'create', title: '戊', parent_id: 0, parent_title: ' 甲' },
      { type: 'move', title: '己' },
      { type: 'update', title: '庚', parent_id: 9 },
    ],
    true,
  );
  const issues = checkProposalParents(proposals, NODES);
  expect(issues).toEqual([
    expect.stringMatching(/^create "甲" 没有 parent_id \/ parent_title，系统会把它挂到根节点 1 下/),
    expect.stringMatching(/^"乙" 的 parent_id=#2 在导图里不存在/),
    expect.stringMatching(/^"丙" 的 parent_title="暗反应" 在导图里找不到同名节点/),
  ]);
  expect(renderParentIssues(issues)).toContain('\n3. "丙"');
  expect(checkProposalParents(proposals, NODES.slice(0, 1))).toEqual([]);
  expect(checkProposalParents(Array(7).fill(proposals[0]), NODES)).toHaveLength(6);
});
