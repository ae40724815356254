import { expect, it } from 'vitest';
import type { KbIndexStatus } from '../../shared/records/knowledge.ts';
import { moveId } from './documentOrder.ts';
import { indexHealthNotes } from './indexHealth.ts';

const healthy: KbIndexStatus = { chunkCount: 9, legacyChunks: 0, models: ['m'], fts: true };
const config = { baseUrl: 'x', model: 'm', hasApiKey: true };

it.each<[string, Partial<KbIndexStatus>, RegExp[], RegExp[]]>([
  ['all is well', {}, [], []],
  ['the base is empty', { chunkCount: 0, models: [], fts: false, legacyChunks: 1 }, [], []],
  ['passages are old', { legacyChunks: 2 }, [/^2\/9 个分块由旧版/], []],
  [
    'one model of two is another',
    { models: ['m', ''] },
    [/^向量来自 m、未知（旧版向量），与当前配置的 m /],
    [],
  ],
  ['there are no vectors yet', { models: [] }, [], [/^本库还没有可检索的向量/]],
  ['words are only scanned', { fts: false }, [], [/^关键词通道只能用 LIKE/]],
])('tells what to mend when %s', (_, change, reindexable, notes) => {
  const health = indexHealthNotes({ ...healthy, ...change }, config);
  expect(health).toEqual({
    reindexable: reindexable.map((text) => expect.stringMatching(text)),
    notes: notes.map((text) => expect.stringMatching(text)),
  });
});

it.each([
  [3, 1, true, [3, 1, 2, 4]],
  [1, 3, false, [2, 3, 1, 4]],
  [2, 2, true, null],
  [2, 9, true, null],
  [9, 2, true, null],
])('moves document %i beside %i', (moved, target, before, order) => {
  expect(moveId([1, 2, 3, 4], moved, target, before)).toEqual(order);
});
