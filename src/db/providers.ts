/** The model providers as they are stored. Keys pass through as given: whoever saves one seals it first. */
import {
  type AiProvider,
  DEFAULT_MAX_TOKENS,
  DEFAULT_TEMPERATURE,
  type ProviderInput,
} from '../shared/records/provider.ts';
import { getDatabase } from './index.ts';
import { storeTogether } from './storeTogether.ts';
import { nowUnixSeconds, unixSecondsToIso } from './time.ts';
import { insertRow, updateRow } from './writeRows.ts';

type ProviderRow = Omit<AiProvider, 'created_at'> & { created_at: number };

/** Newest first. */
export function listProviders(): AiProvider[] {
  const rows = getDatabase().prepare('SELECT * FROM ai_providers ORDER BY created_at DESC, id DESC').all();
  return (rows as ProviderRow[]).map(mapProviderRow);
}

export function getProvider(id: number): AiProvider | null {
  return readOne('SELECT * FROM ai_providers WHERE id = ?', id);
}

/** The provider that AI work uses when none is named. */
export function findDefaultProvider(): AiProvider | null {
  return readOne('SELECT * FROM ai_providers WHERE is_default = 1 ORDER BY id LIMIT 1');
}

export function insertProvider(input: ProviderInput): AiProvider {
  return storeTogether(() => {
    if (input.is_default) clearDefault();
    return getProvider(insertRow('ai_providers', { ...fieldsOf(input), created_at: nowUnixSeconds() }))!;
  });
}

/** Fails when no provider has the id. */
export function updateProvider(id: number, input: ProviderInput): AiProvider {
  return storeTogether(() => {
    if (input.is_default) clearDefault();
    if (!updateRow('ai_providers', id, fieldsOf(input))) throw new Error(`Provider not found: ${id}`);
    return getProvider(id)!;
  });
}

/** Replaces the stored key alone, as when an old plain one is sealed. */
export function setProviderKey(id: number, apiKey: string): void {
  updateRow('ai_providers', id, { api_key: apiKey });
}

/** Null leaves no default. */
export function setDefaultProvider(id: number | null): void {
  storeTogether(() => {
    clearDefault();
    if (id !== null) updateRow('ai_providers', id, { is_default: 1 });
  });
}

export function deleteProvider(id: number): void {
  getDatabase().prepare('DELETE FROM ai_providers WHERE id = ?').run(id);
}

function clearDefault(): void {
  getDatabase().prepare('UPDATE ai_providers SET is_default = 0 WHERE is_default <> 0').run();
}

function fieldsOf(input: ProviderInput) {
  return {
    display_name: input.display_name,
    provider_type: input.provider_type,
    api_key: input.api_key ?? '',
    base_url: input.base_url ?? '',
    model_id: input.model_id,
    temperature: input.temperature ?? DEFAULT_TEMPERATURE,
    max_tokens: input.max_tokens ?? DEFAULT_MAX_TOKENS,
    is_default: input.is_default ? 1 : 0,
  } satisfies Record<Exclude<keyof ProviderInput, 'id'>, unknown>;
}

function readOne(sql: string, ...values: unknown[]): AiProvider | null {
  const row = getDatabase()
    .prepare(sql)
    .get(...values) as ProviderRow | undefined;
  return row ? mapProviderRow(row) : null;
}

function mapProviderRow(row: ProviderRow): AiProvider {
  return {
    ...row,
    base_url: row.base_url ?? '',
    temperature: row.temperature ?? DEFAULT_TEMPERATURE,
    max_tokens: row.max_tokens ?? DEFAULT_MAX_TOKENS,
    is_default: row.is_default ?? 0,
    created_at: unixSecondsToIso(row.created_at),
  };
}
