import { expect, it, vi } from 'vitest';
import { getDatabase } from '../index.ts';
import { reopenDatabase, useTemporaryDatabase } from '../temporaryDatabase.fixture.ts';
import { listLightNodes } from './opening.ts';

useTemporaryDatabase();

it('opens a map from its index alone, also in a file that had another one', () => {
  const howRead = () => {
    const prepare = vi.spyOn(getDatabase(), 'prepare');
    listLightNodes(1);
    const [[sql]] = prepare.mock.calls as [[string]];
    prepare.mockRestore();
    return getDatabase().prepare(`EXPLAIN QUERY PLAN ${sql}`).all(1);
  };
  const fromIndex = [{ detail: expect.stringContaining('COVERING INDEX idx_nodes_closed') }];
  expect(howRead()).toMatchObject(fromIndex);
  getDatabase().exec(
    'DROP INDEX idx_nodes_closed; CREATE INDEX idx_nodes_closed ON nodes(mindmap_id, title)',
  );
  expect(howRead()).not.toMatchObject(fromIndex);
  reopenDatabase();
  expect(howRead()).toMatchObject(fromIndex);
});
