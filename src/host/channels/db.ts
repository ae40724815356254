import { broadcast } from '../../base/events.ts';
import { announceChange } from '../../db/maps/announce.ts';
import { addChild, deleteBranches, editNode, moveBranch, reorder } from '../../db/maps/edits.ts';
import { finishImport, importMindmaps, importPart } from '../../db/maps/imports.ts';
import {
  createEdge,
  createMindmap,
  createNode,
  deleteEdge,
  deleteMindmap,
  getMindmap,
  getNode,
  listEdges,
  listMindmaps,
  listNodes,
  readMindmap,
  updateMindmap,
  updateNode,
} from '../../db/maps/mindmaps.ts';
import { listModelSteps } from '../../db/maps/modelSteps.ts';
import { getDecks, openMindmap } from '../../db/maps/opening.ts';
import { canHangUnder } from '../../db/maps/rows.ts';
import { takeBack } from '../../db/maps/takeBack.ts';
import type { ChannelGroup } from '../../shared/api/desktopApi.ts';
import type { MapChange } from '../../shared/records/mapChange.ts';

/** Every device shows the same list of maps. */
function listed<A extends unknown[], Result>(write: (...args: A) => Result | Promise<Result>) {
  return async (...args: A): Promise<Result> => {
    const result = await write(...args);
    broadcast('mindmap:list-changed', null);
    return result;
  };
}

/** Every device that shows the map follows the step. */
function followed<A extends unknown[]>(step: (...args: A) => MapChange) {
  return (...args: A): MapChange => {
    const change = step(...args);
    announceChange(change);
    return change;
  };
}

/** The same for single records, of which many may come one after another. */
function reread<A extends unknown[], Row extends { mindmap_id: number } | null>(write: (...args: A) => Row) {
  return (...args: A): Row => {
    const row = write(...args);
    if (row) broadcast('mindmap:nodes-changed', { mindmap_id: row.mindmap_id });
    return row;
  };
}

/** Two devices that change one map at once could else hang a card where nobody ever sees it again. */
function whereItIsSeen<Input extends { id?: number; parent_id?: number | null }, Result>(
  write: (input: Input) => Result,
) {
  return (input: Input): Result => {
    if (input.parent_id != null && !canHangUnder(input.parent_id, input.id)) {
      throw new Error('那里已经挂不上了：导图在别的设备上改过');
    }
    return write(input);
  };
}

export const dbHandlers: ChannelGroup<'db'> = {
  'db:listMindmaps': listMindmaps,
  'db:getMindmap': getMindmap,
  'db:readMindmap': readMindmap,
  'db:openMindmap': openMindmap,
  'db:getDecks': getDecks,
  'db:createMindmap': listed(createMindmap),
  'db:importMindmaps': listed(importMindmaps),
  'db:importPart': importPart,
  'db:finishImport': listed(finishImport),
  'db:updateMindmap': listed(updateMindmap),
  'db:deleteMindmap': listed(deleteMindmap),
  'db:addChild': followed(addChild),
  'db:editNode': followed(editNode),
  'db:moveBranch': followed(moveBranch),
  'db:reorder': followed(reorder),
  'db:deleteBranches': followed(deleteBranches),
  'db:takeBack': followed(takeBack),
  'db:modelSteps': listModelSteps,
  'db:getNodes': listNodes,
  'db:createNode': reread(whereItIsSeen(createNode)),
  'db:updateNode': reread(whereItIsSeen(updateNode)),
  'db:deleteNode': (id) => {
    const node = getNode(id);
    if (node) followed(deleteBranches)(node.mindmap_id, [id]);
  },
  'db:getEdges': listEdges,
  'db:createEdge': reread(createEdge),
  'db:deleteEdge': (id) => void reread(deleteEdge)(id),
};
