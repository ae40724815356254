/** The ids after one of them was moved right before or behind another; null when there is nothing to move. */
export function moveId(
  ids: readonly number[],
  moved: number,
  target: number,
  before: boolean,
): number[] | null {
  const others = ids.filter((id) => id !== moved);
  const place = others.indexOf(target);
  if (others.length === ids.length || place < 0) return null;
  return others.toSpliced(before ? place : place + 1, 0, moved);
}
