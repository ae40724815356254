/**
 * Tells whether an answer is still wanted when it comes:
 *
 *   const load = latest();
 *
 *   const isWanted = load.begin();
 *   const answer = await ask();
 *   if (!isWanted()) return;
 */
export function latest() {
  let turn = 0;

  /** What was asked before is wanted no more. */
  function end(): void {
    turn++;
  }

  /** For a question that ends none, and is wanted as long as what has begun last. */
  function follow(): () => boolean {
    const own = turn;
    return () => own === turn;
  }

  return {
    /** For a question that takes the place of all before it. */
    begin(): () => boolean {
      end();
      return follow();
    },
    follow,
    end,
  };
}
