/** For tests: an empty data folder with its database, and the fake embedding service. */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach } from 'vitest';
import { type FakeModelProvider, startModelProvider } from '../../fakes/modelProvider.ts';
import { setUserDataFolder } from '../base/paths.ts';
import { useDatabaseFolder } from '../db/index.ts';
import { saveEmbeddingConfig } from '../endpoints/embeddingSettings.ts';
import type { PickedFile } from '../shared/records/system.ts';

/** Gives every test of the file a folder of its own. */
export function useTemporaryFolder(): () => string {
  let folder: string;
  beforeEach(() => {
    folder = mkdtempSync(join(tmpdir(), 'quorvantile-kb-'));
  });
  afterEach(() => rmSync(folder, { recursive: true }));
  return () => folder;
}

interface Library {
  folder: () => string;
  service: () => FakeModelProvider;
  /** The texts of each request for vectors, oldest first. */
  embedded: () => string[][];
  configure: (model?: string) => void;
  /** Writes a file as one that the user has picked. */
  file: (name: string, content: string | Uint8Array) => PickedFile;
}

export function useLibrary(): Library {
  const folder = useTemporaryFolder();
  let service: FakeModelProvider;
  beforeAll(async () => {
    service = await startModelProvider();
  });
  beforeEach(() => {
    setUserDataFolder(folder());
    useDatabaseFolder(folder());
    service.requests.length = 0;
    service.intercept = () => undefined;
  });
  // Before the folder goes.
  afterEach(() => useDatabaseFolder(folder()));
  afterAll(() => service.close());
  return {
    folder,
    service: () => service,
    embedded: () => service.requests.map(({ body }) => body.input as string[]),
    configure: (model = 'embed') =>
      saveEmbeddingConfig({ baseUrl: `${service.url}/v1`, apiKey: 'test-key', model }),
    file: (name, content) => {
      const filepath = join(folder(), name);
      writeFileSync(filepath, content);
      const file_type = name.slice(name.lastIndexOf('.') + 1);
      return { filepath, filename: name, file_type, file_size: content.length };
    },
  };
}
