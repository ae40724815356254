import { broadcast } from '../../base/events.ts';
import { announceChange } from '../../db/maps/announce.ts';
import { addChild, deleteBranches, editNode, moveBranch, reorder } from '../../db/maps/edits.ts';
import {
  createEdge,
  createMindmap,
  createNode,
  deleteEdge,
  deleteMindmap,
  getMindmap,
  listEdges,
  listMindmaps,
  listNodes,
  readMindmap,
  updateMindmap,
  updateNode,
} from '../../db/maps/mindmaps.ts';
import { importMindmaps } from '../../db/maps/newMaps.ts';
import { deleteNodeTree, insertNodeTree, restoreNodes, writeTaskTexts } from '../../db/maps/nodeTrees.ts';
import { canHangUnder } from '../../db/maps/rows.ts';
import { takeBack } from '../../db/maps/takeBack.ts';
import type { ChannelGroup } from '../../shared/api/desktopApi.ts';
import type { MapChange } from '../../shared/records/mapChange.ts';

/** Every device shows the same list of maps. */
function listed<A extends unknown[], Result>(write: (...args: A) => Result) {
  return (...args: A): Result => {
    const result = write(...args);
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
  'db:createMindmap': listed(createMindmap),
  'db:importMindmaps': listed(importMindmaps),
  'db:updateMindmap': listed(updateMindmap),
  'db:deleteMindmap': listed(deleteMindmap),
  'db:addChild': followed(addChild),
  'db:editNode': followed(editNode),
  'db:moveBranch': followed(moveBranch),
  'db:reorder': followed(reorder),
  'db:deleteBranches': followed(deleteBranches),
  'db:takeBack': followed(takeBack),
  'db:getNodes': listNodes,
  'db:createNode': whereItIsSeen(createNode),
  'db:updateNode': whereItIsSeen(updateNode),
  'db:deleteNode': deleteNodeTree,
  'db:getEdges': listEdges,
  'db:createEdge': createEdge,
  'db:deleteEdge': (id) => void deleteEdge(id),
  'db:importMindmap': (copy) => listed(importMindmaps)([copy])[0]!,
  'db:insertNodeTree': (input) =>
    'new_map' in input ? listed(insertNodeTree)(input) : insertNodeTree(input),
  'db:writeTaskTexts': writeTaskTexts,
  'db:restoreNodes': restoreNodes,
};
