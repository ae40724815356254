/** The models that have made some vectors. Earlier versions didn't store their names. */
export const vectorModelNames = (models: readonly string[]) =>
  models.map((model) => model || '未知（旧版向量）').join('、');
