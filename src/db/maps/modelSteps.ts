/** What models have done to each map lately, so that also a page that was closed then can take it back. */
import { isUnchanged, type MapChange } from '../../shared/records/mapChange.ts';
import { getDatabase } from '../index.ts';
import { getMindmap } from './mindmaps.ts';

const STEPS_KEPT = 20;

/** To be called in the transaction of the step. */
export function keepModelStep(change: MapChange): void {
  if (isUnchanged(change)) return;
  const { mindmap_id, version } = change;
  const database = getDatabase();
  database
    .prepare('INSERT INTO model_steps (mindmap_id, version, change) VALUES (?, ?, ?)')
    .run(mindmap_id, version, JSON.stringify(change));
  const versions = listVersions(mindmap_id);
  const isOld = database.prepare('DELETE FROM model_steps WHERE mindmap_id = ? AND version < ?');
  if (versions.length > STEPS_KEPT) isOld.run(mindmap_id, versions[STEPS_KEPT - 1]);
}

/** Those since a version of the map, oldest first; without one, those after which nothing else has changed it. */
export function listModelSteps(mindmapId: number, since: number | null = null): MapChange[] {
  const changes = getDatabase()
    .prepare('SELECT change FROM model_steps WHERE mindmap_id = ? AND version > ? ORDER BY version')
    .pluck()
    .all(mindmapId, since ?? beforeLatest(mindmapId)) as string[];
  return changes.map((change) => JSON.parse(change));
}

function beforeLatest(mindmapId: number): number {
  const versions = new Set(listVersions(mindmapId));
  let version = getMindmap(mindmapId)?.version ?? 0;
  while (versions.has(version)) version--;
  return version;
}

/** The newest first. */
function listVersions(mindmapId: number): number[] {
  const versions = getDatabase().prepare(
    'SELECT version FROM model_steps WHERE mindmap_id = ? ORDER BY version DESC',
  );
  return versions.pluck().all(mindmapId) as number[];
}
