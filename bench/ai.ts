/** What AI tasks ask of the host while people work: the context of a node in a large map, new cards on it, and the list of a busy week. */
import { buildNodeContext } from '../src/ai/nodeContext.ts';
import { createTask } from '../src/ai/tasks.ts';
import { createMindmap, createNode } from '../src/db/maps/mindmaps.ts';
import { storeTogether } from '../src/db/storeTogether.ts';
import { listTaskSummaries, updateTask } from '../src/db/tasks.ts';
import { applyNodeChangesWithUndo } from '../src/maps/nodeChanges.ts';
import { onEmptyDatabase } from './emptyDatabase.ts';
import { measure } from './measure.ts';

const NODES = 2_000;
const NEW_CARDS = 800;
const TASKS = 700;
const RESULT_KB = 45;

export async function benchAi(): Promise<void> {
  await onEmptyDatabase(() => {
    const leaf = fill();
    console.log('AI tasks');
    measure(`context of a node among ${NODES}`, () => buildNodeContext(1, leaf, true));
    const cards = Array.from({ length: NEW_CARDS }, (_, index) => ({
      type: 'create' as const,
      title: `新 ${index}`,
      parentTitle: '节点 0',
    }));
    measure(`${NEW_CARDS} new cards on that map`, () => applyNodeChangesWithUndo(1, cards, new Map()));
    measure(`list of ${TASKS} tasks of ${RESULT_KB} KB, as JSON`, () => JSON.stringify(listTaskSummaries()));
  });
}

/** A map whose nodes have forty children each, every node with a lecture; gives its last leaf. */
function fill(): number {
  const deck = JSON.stringify({
    __deck: 1,
    slides: Array.from({ length: 10 }, () => ({ title: '折射', body: '光在界面上改变方向。'.repeat(100) })),
  });
  return storeTogether(() => {
    createMindmap({ title: '光' });
    const ids: number[] = [];
    for (let index = 0; index < NODES; index++) {
      const parent_id = ids[Math.floor((index - 1) / 40)] ?? null;
      ids.push(createNode({ mindmap_id: 1, parent_id, title: `节点 ${index}`, description: deck }).id);
    }
    const result = JSON.stringify({ description: 'x'.repeat(RESULT_KB * 1024) });
    for (let index = 0; index < TASKS; index++) {
      updateTask(createTask({ task_type: 'enrich' }).id, { status: 'completed', result });
    }
    return ids.at(-1)!;
  });
}
