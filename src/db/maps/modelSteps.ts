/** What models have done to each map lately, so that also a page that was closed then can take it back. */
import { isUnchanged, type MapChange } from '../../shared/records/mapChange.ts';
import { getDatabase } from '../index.ts';
import { parseOptional } from '../storedJson.ts';

const STEPS_KEPT = 20;

/** To be called in the transaction of the step. */
export function keepModelStep(change: MapChange): void {
  if (isUnchanged(change)) return;
  const { mindmap_id, version } = change;
  const database = getDatabase();
  database
    .prepare('INSERT INTO model_steps (mindmap_id, version, until, change) VALUES (?, ?, ?, ?)')
    .run(mindmap_id, version, version, JSON.stringify(change));
  database
    .prepare(
      `DELETE FROM model_steps WHERE mindmap_id = @mindmap_id AND version <= (
         SELECT version FROM model_steps WHERE mindmap_id = @mindmap_id
         ORDER BY version DESC LIMIT 1 OFFSET @kept
       )`,
    )
    .run({ mindmap_id, kept: STEPS_KEPT });
}

/** Whoever only folds cards leaves the map as the last step has left it. */
export function outlastFolding(change: MapChange): void {
  const { mindmap_id, version, nodes, edges } = change;
  const isFolded = ({ before, after }: MapChange['nodes'][number]) =>
    before && after && Object.keys(after).every((field) => field === 'collapsed');
  if (isUnchanged(change) || edges.length > 0 || !nodes.every(isFolded)) return;
  getDatabase()
    .prepare('UPDATE model_steps SET until = ? WHERE mindmap_id = ? AND until = ?')
    .run(version, mindmap_id, version - 1);
}

/** Those since a version of the map, oldest first; without one, those after which nothing else has changed it. */
export function listModelSteps(mindmapId: number, since: number | null = null): MapChange[] {
  const changes = getDatabase()
    .prepare('SELECT change FROM model_steps WHERE mindmap_id = ? AND version > ? ORDER BY version')
    .pluck()
    .all(mindmapId, since ?? beforeLatest(mindmapId)) as string[];
  return changes.flatMap((change) => parseOptional<MapChange>(change) ?? []);
}

function beforeLatest(mindmapId: number): number {
  const database = getDatabase();
  const current = database.prepare('SELECT version FROM mindmaps WHERE id = ?').pluck().get(mindmapId);
  const steps = database
    .prepare('SELECT version, until FROM model_steps WHERE mindmap_id = ? ORDER BY version DESC')
    .all(mindmapId) as { version: number; until: number }[];
  let version = (current as number | undefined) ?? 0;
  for (const step of steps) {
    if (step.until !== version) break;
    version = step.version - 1;
  }
  return version;
}
