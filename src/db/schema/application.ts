import { PROVIDER_TYPES } from '../../shared/records/provider.ts';
import { TASK_STATES, TASK_TYPES } from '../../shared/records/task.ts';
import { ID, oneOf, type TableDefinition } from './definition.ts';

export const APPLICATION_TABLES = {
  tasks: {
    columns: {
      id: ID,
      task_type: `TEXT NOT NULL ${oneOf('task_type', TASK_TYPES)}`,
      status: `TEXT DEFAULT 'pending' ${oneOf('status', TASK_STATES)}`,
      progress: 'INTEGER DEFAULT 0 CHECK (progress BETWEEN 0 AND 100)',
      input_params: `TEXT DEFAULT '{}'`,
      result: `TEXT DEFAULT '{}'`,
      error_message: `TEXT DEFAULT ''`,
      mindmap_id: 'INTEGER REFERENCES mindmaps(id) ON DELETE SET NULL',
      node_id: 'INTEGER REFERENCES nodes(id) ON DELETE SET NULL',
      created_at: 'INTEGER NOT NULL',
      updated_at: 'INTEGER NOT NULL',
      completed_at: 'INTEGER',
    },
  },
  ai_providers: {
    columns: {
      id: ID,
      display_name: 'TEXT NOT NULL',
      provider_type: `TEXT NOT NULL ${oneOf('provider_type', PROVIDER_TYPES)}`,
      // Sealed.
      api_key: 'TEXT NOT NULL',
      base_url: `TEXT DEFAULT ''`,
      model_id: 'TEXT NOT NULL',
      temperature: 'REAL DEFAULT 0.7',
      max_tokens: 'INTEGER DEFAULT 40960',
      is_default: 'INTEGER DEFAULT 0',
      created_at: 'INTEGER NOT NULL',
    },
  },
  app_settings: {
    columns: {
      key: 'TEXT PRIMARY KEY',
      // JSON text.
      value: 'TEXT NOT NULL',
    },
  },
  agents: {
    columns: {
      id: ID,
      name: 'TEXT NOT NULL',
      persona: `TEXT NOT NULL DEFAULT ''`,
      // Empty = the voice of the speech settings.
      voice: `TEXT NOT NULL DEFAULT ''`,
      created_at: 'INTEGER NOT NULL',
      updated_at: 'INTEGER NOT NULL',
    },
  },
  llm_logs: {
    columns: {
      id: ID,
      task_id: 'INTEGER REFERENCES tasks(id) ON DELETE CASCADE',
      task_type: 'TEXT NOT NULL',
      provider_name: `TEXT NOT NULL DEFAULT ''`,
      model_id: `TEXT NOT NULL DEFAULT ''`,
      prompt: `TEXT NOT NULL DEFAULT ''`,
      response: `TEXT NOT NULL DEFAULT ''`,
      status: `TEXT NOT NULL DEFAULT 'running' ${oneOf('status', ['running', 'success', 'failed'])}`,
      error_message: `TEXT NOT NULL DEFAULT ''`,
      duration_ms: 'INTEGER DEFAULT 0',
      input_tokens: 'INTEGER',
      output_tokens: 'INTEGER',
      total_tokens: 'INTEGER',
      cached_input_tokens: 'INTEGER',
      created_at: 'INTEGER NOT NULL',
      completed_at: 'INTEGER',
    },
    indexes: { idx_llm_logs_task_id: 'task_id', idx_llm_logs_created_at: 'created_at' },
  },
  prompt_overrides: {
    columns: {
      block_id: 'TEXT PRIMARY KEY',
      spec_id: 'TEXT NOT NULL',
      text: 'TEXT NOT NULL',
      factory_hash: `TEXT NOT NULL DEFAULT ''`,
      updated_at: 'INTEGER NOT NULL',
    },
  },
} satisfies Record<string, TableDefinition>;
