import {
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
} from '../../db/mindmaps.ts';
import { importMindmap, insertNodeTree, restoreNodes } from '../../db/nodeTrees.ts';
import type { ChannelGroup } from '../../shared/api/desktopApi.ts';
import { guarded } from './guarded.ts';

export const dbHandlers: ChannelGroup<'db'> = {
  'db:listMindmaps': guarded('listMindmaps', listMindmaps),
  'db:getMindmap': guarded('getMindmap', getMindmap),
  'db:createMindmap': guarded('createMindmap', createMindmap),
  'db:importMindmap': guarded('importMindmap', importMindmap),
  'db:updateMindmap': guarded('updateMindmap', updateMindmap),
  'db:deleteMindmap': guarded('deleteMindmap', deleteMindmap),
  'db:getNodes': guarded('getNodes', listNodes),
  'db:createNode': guarded('createNode', createNode),
  'db:updateNode': guarded('updateNode', updateNode),
  'db:deleteNode': guarded('deleteNode', deleteNodeTree),
  'db:getEdges': guarded('getEdges', listEdges),
  'db:createEdge': guarded('createEdge', createEdge),
  'db:deleteEdge': guarded('deleteEdge', deleteEdge),
  'db:insertNodeTree': guarded('insertNodeTree', insertNodeTree),
  'db:restoreNodes': guarded('restoreNodes', restoreNodes),
};
