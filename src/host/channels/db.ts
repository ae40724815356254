import { broadcast } from '../../base/events.ts';
import {
  canHangUnder,
  createEdge,
  createMindmap,
  createNode,
  deleteEdge,
  deleteMindmap,
  deleteNodeTree,
  getMindmap,
  listEdges,
  listMindmaps,
  listNodes,
  updateMindmap,
  updateNode,
} from '../../db/maps/mindmaps.ts';
import { importMindmap, insertNodeTree, restoreNodes, writeTaskTexts } from '../../db/maps/nodeTrees.ts';
import type { ChannelGroup } from '../../shared/api/desktopApi.ts';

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

/** Every device shows the same list of maps. */
function tellingAll<A extends unknown[], Result>(write: (...args: A) => Result) {
  return (...args: A): Result => {
    const result = write(...args);
    broadcast('mindmap:list-changed', null);
    return result;
  };
}

const insertNewMap = tellingAll(insertNodeTree);

export const dbHandlers: ChannelGroup<'db'> = {
  'db:listMindmaps': listMindmaps,
  'db:getMindmap': getMindmap,
  'db:createMindmap': tellingAll(createMindmap),
  'db:importMindmap': tellingAll(importMindmap),
  'db:updateMindmap': tellingAll(updateMindmap),
  'db:deleteMindmap': tellingAll(deleteMindmap),
  'db:getNodes': listNodes,
  'db:createNode': whereItIsSeen(createNode),
  'db:updateNode': whereItIsSeen(updateNode),
  'db:deleteNode': deleteNodeTree,
  'db:getEdges': listEdges,
  'db:createEdge': createEdge,
  'db:deleteEdge': deleteEdge,
  'db:insertNodeTree': (input) => ('new_map' in input ? insertNewMap(input) : insertNodeTree(input)),
  'db:writeTaskTexts': writeTaskTexts,
  'db:restoreNodes': restoreNodes,
};
