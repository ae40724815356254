import type { IndexDescription } from '../../db/knowledge/search.ts';
import { vectorModelNames } from '../../shared/vectorModels.ts';
import { CHUNK_INDEX_VERSION } from '../chunks/chunkDocument.ts';

interface Compatibility {
  /** Vectors of another model, or of passages cut by other rules: one of them blocks all. */
  blocked: boolean;
  /** How many another model has made. */
  foreign: number;
  note?: string;
}

/** Vectors of two models have nothing in common, and their cosine would only look like a result. */
export function checkVectorCompatibility(vectors: IndexDescription['vectors'], model: string): Compatibility {
  const count = (some: IndexDescription['vectors']) => some.reduce((sum, each) => sum + each.count, 0);
  const foreign = vectors.filter((each) => each.model !== model);
  const outdated = count(vectors.filter((each) => each.indexVersion !== CHUNK_INDEX_VERSION));
  if (foreign.length === 0 && outdated === 0) return { blocked: false, foreign: 0 };

  const models = vectorModelNames([...new Set(foreign.map((each) => each.model))]);
  const reasons = [
    foreign.length > 0 && `本库 ${count(vectors)} 条向量由 ${models} 产出，与当前配置的 ${model} 不可比`,
    outdated > 0 && `其中 ${outdated} 条出自旧版切块规则`,
  ];
  return {
    blocked: true,
    foreign: count(foreign),
    note: `${reasons.filter(Boolean).join('；')}。向量通道已停用，本次检索只走关键词；到知识库面板点「重建索引」重打后恢复`,
  };
}
