/** Texts that the user wrote in place of single prompt blocks. The prompt registry works on them through the store. */
import { getDatabase } from './index.ts';
import { nowUnixSeconds } from './time.ts';

interface PromptOverride {
  blockId: string;
  specId: string;
  text: string;
  /** Hash of the factory text that the override was written against. */
  factoryHash: string;
  updatedAt: number;
}

export function listPromptOverrides(): PromptOverride[] {
  return getDatabase()
    .prepare(
      `SELECT block_id AS blockId, spec_id AS specId, text, factory_hash AS factoryHash, updated_at AS updatedAt
       FROM prompt_overrides ORDER BY spec_id, block_id`,
    )
    .all() as PromptOverride[];
}

export function putPromptOverride(
  override: Omit<PromptOverride, 'updatedAt'> & { updatedAt?: number },
): void {
  const { blockId, specId, text, factoryHash, updatedAt } = override;
  getDatabase()
    .prepare(
      `INSERT INTO prompt_overrides (block_id, spec_id, text, factory_hash, updated_at) VALUES (?, ?, ?, ?, ?)
       ON CONFLICT(block_id) DO UPDATE SET spec_id = excluded.spec_id, text = excluded.text,
         factory_hash = excluded.factory_hash, updated_at = excluded.updated_at`,
    )
    .run(blockId, specId, text, factoryHash, updatedAt || nowUnixSeconds());
}

function removePromptOverride(blockId: string): void {
  getDatabase().prepare('DELETE FROM prompt_overrides WHERE block_id = ?').run(blockId);
}

export const promptOverrideStore = {
  list: (): Omit<PromptOverride, 'updatedAt'>[] =>
    listPromptOverrides().map(({ updatedAt: _, ...override }) => override),
  put: (
    blockId: string,
    specId: string,
    { text, factoryHash }: { text: string; factoryHash: string },
  ): void => putPromptOverride({ blockId, specId, text, factoryHash }),
  remove: removePromptOverride,
};

export type PromptOverrideStore = typeof promptOverrideStore;
