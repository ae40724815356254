import { expect, it } from 'vitest';
import type { ReviewSync, SyncResult } from '../../shared/records/reviewQuestion.ts';
import { syncReport } from './syncReport.ts';

const result = (mindmap_id: number, mindmap_title: string, more: Partial<SyncResult> = {}): SyncResult => ({
  mindmap_id,
  mindmap_title,
  reply: '',
  counts: { create: 0, update: 0, move: 0 },
  changes: [],
  filed: true,
  failure: '',
  waiting: 0,
  left_out: [],
  ...more,
});
const changed = {
  counts: { create: 2, update: 0, move: 1 },
  changes: [{ node_id: 1, type: 'create' as const, title: '甲' }],
};
const skipped = [{ card_id: 1, node_id: null, reason: '' }];

it.each<[string, Partial<ReviewSync>]>([
  ['本轮的答疑刚刚已经整理过了，继续提问后再整理。', { no_new_threads: true }],
  ['没有可更新的思维导图（这些提问的对象都还没挂在思维导图上）', { skipped }],
  [
    'AI 已对照「光」「水」检查：本次聊天没有需要新增或修订的知识。',
    { results: [result(1, '光'), result(2, '水')] },
  ],
  ['「光」还没看完，这次没有改动；再点一次接着整理。', { results: [result(1, '光', { filed: false })] }],
  [
    '🗺 思维导图已更新：「光」新增2·移动1。变更的节点已在导图里高亮，用导图上方的 ← → 逐个查看。',
    { results: [result(1, '光', changed), result(2, '水')] },
  ],
  [
    '🗺 思维导图已更新：「水」新增2·移动1。这些更新落在别的思维导图上，翻到对应的复习对象时导图会高亮这些节点。（1 个提问对象还没挂在导图上，这次没整理）',
    { results: [result(2, '水', changed)], skipped },
  ],
  [
    '🗺 思维导图已更新：「光」新增2·移动1。变更的节点已在导图里高亮，用导图上方的 ← → 逐个查看。「光」还有 3 个提问对象的聊天没放进这一次，再点一次接着整理。材料太多，AI 没有参照「讲义」。「水」还没整理成，再点一次接着整理。原因：余额不足',
    {
      results: [
        result(1, '光', { ...changed, waiting: 3, left_out: ['讲义'] }),
        result(2, '水', { filed: false, failure: '余额不足' }),
      ],
    },
  ],
])('says "%s"', (note, sync) => {
  const whole = { results: [], skipped: [], no_new_threads: false, ...sync };
  expect(syncReport(whole, 1).note).toBe(note);
});
