import type { ReviewSync, SyncResult } from '../../shared/records/reviewQuestion.ts';

/** Tells what has become of the answers of a round, in the program's words and in the model's. */
export function syncReport(sync: ReviewSync, shownMapId: number | null): { note: string; reply: string } {
  const replies = sync.results.map(({ reply }) => reply.trim()).filter(Boolean);
  return { note: syncNote(sync, shownMapId), reply: replies.join('\n\n') };
}

function syncNote({ results, skipped, no_new_threads }: ReviewSync, shownMapId: number | null): string {
  if (no_new_threads) return '本轮的答疑刚刚已经整理过了，继续提问后再整理。';
  if (results.length === 0) return '没有可更新的思维导图（这些提问的对象都还没挂在思维导图上）';
  const changed = results.filter(({ changes }) => changes.length > 0);
  const left = results.map(leftOver).join('');
  if (changed.length === 0) {
    const checked = results.filter(({ filed }) => filed);
    const done =
      checked.length > 0 ? `AI 已对照${titles(checked)}检查：本次聊天没有需要新增或修订的知识。` : '';
    return done + left;
  }
  const maps = changed.map((result) => `${titles([result])}${formatSyncCounts(result)}`).join('；');
  const place = changed.some(({ mindmap_id }) => mindmap_id === shownMapId)
    ? '变更的节点已在导图里高亮，用导图上方的 ← → 逐个查看。'
    : '这些更新落在别的思维导图上，翻到对应的复习对象时导图会高亮这些节点。';
  const passedOver = skipped.length > 0 ? `（${skipped.length} 个提问对象还没挂在导图上，这次没整理）` : '';
  return `🗺 思维导图已更新：${maps}。${place}${passedOver}${left}`;
}

/** What of a map waits for the next time, and what the model has not seen. */
function leftOver(result: SyncResult): string {
  const { filed, failure, waiting, left_out } = result;
  const map = titles([result]);
  if (failure) return `${map}还没整理成，再点一次接着整理。原因：${failure}`;
  if (!filed) return `${map}还没看完，这次没有改动；再点一次接着整理。`;
  return [
    waiting > 0 && `${map}还有 ${waiting} 个提问对象的聊天没放进这一次，再点一次接着整理。`,
    left_out.length > 0 && `材料太多，AI 没有参照${left_out.map((title) => `「${title}」`).join('')}。`,
  ]
    .filter(Boolean)
    .join('');
}

const titles = (results: readonly SyncResult[]) =>
  results.map(({ mindmap_title }) => `「${mindmap_title}」`).join('');

function formatSyncCounts({ counts }: SyncResult): string {
  const kinds = [
    ['新增', counts.create],
    ['更新', counts.update],
    ['移动', counts.move],
  ] as const;
  return kinds.flatMap(([kind, count]) => (count > 0 ? `${kind}${count}` : [])).join('·');
}
