/** How much of what a learner hands in goes along with his question. */
export const MATERIAL_MAX_CHARS = 20_000;
export const MATERIALS_MAX_TOTAL_CHARS = 30_000;

/** Whether each text, by its length, still fits. After one that doesn't, a shorter one still may. */
export function findRoom(lengths: readonly number[]): boolean[] {
  let total = 0;
  return lengths.map((length) => {
    const sent = Math.min(length, MATERIAL_MAX_CHARS);
    if (total + sent > MATERIALS_MAX_TOTAL_CHARS) return false;
    total += sent;
    return true;
  });
}
