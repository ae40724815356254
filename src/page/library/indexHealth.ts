import type { EmbeddingConfigView, KbIndexStatus } from '../../shared/records/knowledge.ts';
import { vectorModelNames } from '../../shared/vectorModels.ts';

interface IndexHealth {
  /** What a new index would mend. */
  reindexable: string[];
  notes: string[];
}

export function indexHealthNotes(
  status: KbIndexStatus | undefined,
  config: EmbeddingConfigView | null,
): IndexHealth {
  const health: IndexHealth = { reindexable: [], notes: [] };
  if (!status || status.chunkCount === 0) return health;
  const { chunkCount, legacyChunks, models, fts } = status;
  if (legacyChunks > 0) {
    health.reindexable.push(
      `${legacyChunks}/${chunkCount} 个分块由旧版切块规则生成（可能过长被截断、缺少章节出处）`,
    );
  }
  if (config && models.some((model) => model !== config.model)) {
    health.reindexable.push(
      `向量来自 ${vectorModelNames(models)}，与当前配置的 ${config.model} 不可比——向量检索已停用，检索只走关键词；点下方「重建索引」重打后恢复`,
    );
  }
  if (!fts) health.notes.push('关键词通道只能用 LIKE 兜底（FTS5 不可用），召回会偏弱');
  // Without a service each document says what works.
  if (config && models.length === 0) health.notes.push('本库还没有可检索的向量：文档仍在索引中，或索引失败');
  return health;
}
