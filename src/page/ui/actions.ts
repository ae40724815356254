/**
 * What a screen does for its user, one thing at a time:
 *
 *   const changes = createActions();
 *   const remove = (card: Card) =>
 *     changes.run('delete flashcard', async () => {
 *       await desktopAPI.review.remove([card.id]);
 *       await cards.reload();
 *     });
 *
 *   <button disabled={changes.busy} onClick={() => remove(card)}>删除</button>
 *   <ErrorLine text={changes.error} />
 *
 * Buttons that must not run side by side share one of these; independent ones have their own.
 */
import { createSignal } from 'solid-js';
import { cleanChannelError } from './text.ts';

export interface Actions {
  readonly busy: boolean;
  /** Why the last action failed, or empty; the next one clears it. */
  readonly error: string;
  clearError: () => void;
  /**
   * True when the work was done; false when it failed or another is still under way. `what` names it in the console,
   * `say` puts a failure into words: `(reason) => reason || '收藏没改成，请再点一次'`.
   */
  run: (what: string, work: () => unknown, say?: (reason: string) => string) => Promise<boolean>;
}

export function createActions(): Actions {
  const [busy, setBusy] = createSignal(false);
  const [error, setError] = createSignal('');

  return {
    get busy() {
      return busy();
    },
    get error() {
      return error();
    },
    clearError: () => setError(''),
    async run(what, work, say = (reason) => reason || '这一步没做成，再试一次') {
      if (busy()) return false;
      setBusy(true);
      setError('');
      try {
        await work();
        return true;
      } catch (cause) {
        console.error(`Failed to ${what}:`, cause);
        setError(say(cleanChannelError(cause)));
        return false;
      } finally {
        setBusy(false);
      }
    },
  };
}
