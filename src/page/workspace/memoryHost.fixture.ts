/** For tests: a host that keeps its records in memory and treats them as the real one does. */
import { type Channel, type ChannelMap, createDesktopApi } from '../../shared/api/desktopApi.ts';
import type { EventChannel, EventMap } from '../../shared/api/events.ts';
import type {
  InsertedTree,
  Mindmap,
  MindmapEdge,
  MindmapNode,
  NodeInput,
  NodePatch,
  NodesAndEdges,
  TreeItem,
} from '../../shared/records/mindmap.ts';
import type { Task } from '../../shared/records/task.ts';
import { descendants } from '../../shared/tree.ts';
import { touches } from '../canvas/stores.ts';

type Handlers = { [C in Channel]?: ChannelMap[C] };

export function createMemoryHost() {
  const mindmaps = new Map<number, Mindmap>();
  const nodes = new Map<number, MindmapNode>();
  const edges = new Map<number, MindmapEdge>();
  const settings = new Map<string, unknown>();
  const insertions = new Map<number, { mindmapId: number; nodes: number[]; edges: number[] }>();
  const listeners = new Map<string, Set<(payload: never) => void>>();
  const tasks: Task[] = [];
  const calls: Channel[] = [];
  let lastId = 0;
  /** May throw before a call is carried out, or give a promise for which its answer has to wait. */
  let intercept: (channel: Channel) => unknown = () => undefined;

  const recordsOf = <T extends { id: number }>(table: Map<number, T>, ids: number[]) =>
    ids.flatMap((id) => table.get(id) ?? []);

  function createMindmap(title: string): Mindmap {
    const id = ++lastId;
    mindmaps.set(id, { id, title, description: '', archived: 0 } as Mindmap);
    return mindmaps.get(id)!;
  }

  function createNode({ from_question, collapsed, style, description, ...input }: NodeInput): MindmapNode {
    const id = ++lastId;
    nodes.set(id, {
      id,
      parent_id: null,
      node_type: 'branch',
      content: '',
      description: description ? deckOf(description) : '',
      source_doc: '',
      source_chunk: '',
      no_cards: 0,
      recall_score: null,
      style: JSON.stringify(style ?? {}),
      pos_x: 0,
      pos_y: 0,
      level: 0,
      sort_order: 0,
      collapsed: collapsed ? 1 : 0,
      created_at: '',
      updated_at: '',
      ...input,
    });
    return nodes.get(id)!;
  }

  function link(mindmap_id: number, source_node_id: number, target_node_id: number): MindmapEdge {
    const id = ++lastId;
    const edge: MindmapEdge = {
      id,
      mindmap_id,
      source_node_id,
      target_node_id,
      edge_type: 'parent_child',
      style: '{}',
      created_at: '',
    };
    edges.set(id, edge);
    return edge;
  }

  function updateNode({ id, collapsed, description, ...patch }: NodePatch): MindmapNode {
    const node = nodes.get(id);
    if (!node) throw new Error(`Node not found: ${id}`);
    nodes.set(id, {
      ...node,
      ...(patch as Partial<MindmapNode>),
      ...(collapsed !== undefined && { collapsed: collapsed ? 1 : 0 }),
      ...(description !== undefined && { description: deckOf(description ?? '') }),
    });
    return nodes.get(id)!;
  }

  const handlers: Handlers = {
    'db:listMindmaps': () => [...mindmaps.values()],
    'db:getMindmap': (id) => mindmaps.get(id) ?? null,
    'db:getNodes': (mapId) =>
      [...nodes.values()]
        .filter((node) => node.mindmap_id === mapId)
        .sort((a, b) => a.sort_order - b.sort_order || a.id - b.id),
    'db:getEdges': (mapId) => [...edges.values()].filter((edge) => edge.mindmap_id === mapId),
    'db:createNode': createNode,
    'db:updateNode': updateNode,
    'db:deleteNode'(id) {
      const below = descendants([...nodes.values()], id);
      const gone = recordsOf(nodes, [id, ...below.map((node) => node.id)]);
      const isGone = (nodeId: number) => gone.some((node) => node.id === nodeId);
      const cut = [...edges.values()].filter((edge) => touches(edge, isGone));
      for (const node of gone) nodes.delete(node.id);
      for (const edge of cut) edges.delete(edge.id);
      return { nodes: gone, edges: cut };
    },
    'db:createEdge': (input) => link(input.mindmap_id, input.source_node_id, input.target_node_id),
    'db:deleteEdge': (id) => void edges.delete(id),
    'db:restoreNodes'(deleted: NodesAndEdges) {
      for (const node of deleted.nodes) if (!nodes.has(node.id)) nodes.set(node.id, node);
      for (const edge of deleted.edges) if (!edges.has(edge.id)) edges.set(edge.id, edge);
      const idsOf = (records: { id: number }[]) => records.map((record) => record.id);
      return {
        nodes: recordsOf(nodes, idsOf(deleted.nodes)),
        edges: recordsOf(edges, idsOf(deleted.edges)),
      };
    },
    'db:insertNodeTree'(input): InsertedTree {
      let made = insertions.get(input.task_id);
      if (!made) {
        const isNew = 'new_map' in input;
        const mindmapId = isNew ? createMindmap(input.new_map.title).id : input.mindmap_id;
        const parent = isNew
          ? createNode({ mindmap_id: mindmapId, node_type: 'root', ...input.new_map })
          : nodes.get(input.parent_id)!;
        made = { mindmapId, nodes: isNew ? [parent.id] : [], edges: [] };
        const insertBelow = (above: MindmapNode, items: TreeItem[]) => {
          for (const [sort_order, { children = [], ...texts }] of items.entries()) {
            const place = { mindmap_id: mindmapId, parent_id: above.id, level: above.level + 1, sort_order };
            const node = createNode({
              ...texts,
              ...place,
              node_type: children.length > 0 ? 'branch' : 'leaf',
            });
            made!.nodes.push(node.id);
            made!.edges.push(link(mindmapId, above.id, node.id).id);
            insertBelow(node, children);
          }
        };
        insertBelow(parent, input.items);
        insertions.set(input.task_id, made);
      }
      return {
        mindmap: mindmaps.get(made.mindmapId) ?? null,
        nodes: recordsOf(nodes, made.nodes),
        edges: recordsOf(edges, made.edges),
      };
    },
    'db:writeTaskTexts'({ task_id, ...patch }) {
      if (insertions.has(task_id)) return nodes.get(patch.id)!;
      insertions.set(task_id, { mindmapId: 0, nodes: [patch.id], edges: [] });
      return updateNode(patch);
    },
    'settings:getSetting': (key) => settings.get(key) ?? null,
    'settings:setSetting': (key, value) => void settings.set(key, value),
    'ai:getTasks': () => tasks,
  };

  const api = createDesktopApi({
    async invoke(channel, args) {
      calls.push(channel as Channel);
      const onItsWay = intercept(channel as Channel);
      const handler = handlers[channel as Channel] as (...args: unknown[]) => unknown;
      // Nothing the page holds is the host's own record.
      const answer = structuredClone(handler(...structuredClone(args)));
      await onItsWay;
      return answer;
    },
    subscribe(channel, listener) {
      listeners.set(channel, (listeners.get(channel) ?? new Set()).add(listener));
      return () => listeners.get(channel)?.delete(listener);
    },
    send() {},
  });

  return {
    api,
    calls,
    nodes,
    edges,
    settings,
    tasks,
    createMindmap,
    /** A node with its edge, as a map holds them. */
    addNode(parent: MindmapNode, title: string, fields: Partial<NodeInput> = {}): MindmapNode {
      const { mindmap_id, id: parent_id, level } = parent;
      const node = createNode({ mindmap_id, parent_id, title, level: level + 1, ...fields });
      link(mindmap_id, parent_id, node.id);
      return node;
    },
    addRoot: (mindmap: Mindmap) =>
      createNode({ mindmap_id: mindmap.id, node_type: 'root', title: mindmap.title }),
    updateNode,
    emit<C extends EventChannel>(channel: C, payload: EventMap[C]) {
      for (const listener of listeners.get(channel) ?? []) listener(payload as never);
    },
    intercept(next: typeof intercept) {
      intercept = next;
    },
    /** Lets one call of a channel fail: the nth from now on. */
    fail(channel: Channel, nth = 1) {
      let left = nth;
      intercept = (called) => {
        if (called === channel && --left === 0) throw new Error('没连上');
      };
    },
  };
}

export type MemoryHost = ReturnType<typeof createMemoryHost>;

/** The stored form of a description: what is no deck becomes one. */
function deckOf(description: string): string {
  return description === '' || description.startsWith('{"__deck"')
    ? description
    : `{"__deck":"${description}"}`;
}
