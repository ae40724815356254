/** Checks of the ids that the page sends. Each returns the id, or throws what the page shows to the user. */

function idCheck(message: string): (value: unknown) => number {
  return (value) => {
    if (typeof value === 'number' && isId(value)) return value;
    throw new Error(message);
  };
}

export const requireMindmapId = idCheck('缺少思维导图 id');
export const requireNodeId = idCheck('缺少节点 id');
export const requireExamId = idCheck('缺少考试 id');
export const requireRoundId = idCheck('缺少复习轮次 round_id');

export function requirePositiveId(value: unknown, label: string): number {
  return requireNumericId(value, `${label}不合法`);
}

export const requireSessionId = (value: unknown) => requirePositiveId(value, '会话 id');

/** Takes numeric text too. */
export function requireNumericId(value: unknown, message: string): number {
  const id = typeof value === 'number' || typeof value === 'string' ? Number(value) : Number.NaN;
  if (isId(id)) return id;
  throw new Error(message);
}

function isId(value: number): boolean {
  return Number.isSafeInteger(value) && value > 0;
}
