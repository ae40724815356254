/**
 * What is drawn: the shown cards with their boxes, and the edges between them. Panning, zooming and gliding only read it,
 * and a card keeps its object while it is shown. The hit tests ask the scene too, so what is seen is what is hit.
 */
import type { LightNode, MindmapEdge } from '../../../shared/records/mindmap.ts';
import { hasChildren, type NodeMap, visibleNodes } from '../../../shared/tree.ts';
import { measureCollapsedCard } from '../card/measure.ts';
import type { CardMeasure, ExpandedCardMeasure } from '../card/model.ts';
import { type Rect, rectsMeet } from '../geometry.ts';
import type { EdgeMap } from '../stores.ts';
import type { OpenCard } from './openCard.ts';

export interface SceneCard {
  readonly id: string;
  node: LightNode;
  measure: CardMeasure;
  hasChildren: boolean;
  /** Where the card is drawn now; away from its own place while it moves, grows, comes or goes. */
  box: Rect;
  /** Measured by its texts alone, which come with the record. */
  plain: boolean;
  /** The update that last found the card shown. */
  round: number;
}

export interface SceneEdge {
  readonly edge: MindmapEdge;
  readonly parent: SceneCard;
  readonly child: SceneCard;
}

/** The card that was open last, with the page that it showed. */
interface ClosedCard {
  readonly card: SceneCard;
  readonly measure: ExpandedCardMeasure;
  readonly pageIndex: number;
}

export interface SceneChange {
  /** Cards that were not shown before, and those that are no longer, with the edges that led to them. */
  entered: ReadonlyMap<string, SceneCard>;
  left: ReadonlyMap<string, SceneCard>;
  leftEdges: readonly SceneEdge[];
  /** A card that has changed its size, so that the layout no longer fits it. */
  resized: SceneCard | null;
}

const NOTHING: ReadonlyMap<string, SceneCard> = new Map();
/** Of a card that has just entered: the layout that follows gives it its place. */
const NOWHERE: Rect = { x: Number.NaN, y: Number.NaN, w: 0, h: 0 };

export function createScene(openCard: OpenCard) {
  const cards = new Map<string, SceneCard>();
  let edges: readonly SceneEdge[] = [];
  let lastClosed: ClosedCard | null = null;
  let source: { nodes: NodeMap; edges: EdgeMap; hidden: ReadonlySet<string> | null } | null = null;
  let round = 0;

  /** Gives true when the card has another size now. */
  function measure(card: SceneCard, node: LightNode): boolean {
    const plain = !openCard.isSpecial(card.id);
    if (plain && card.plain && card.node === node) return false;
    const before = card.measure;
    card.node = node;
    card.plain = plain;
    card.measure = plain ? measureCollapsedCard(node) : openCard.measure(node);
    if (before.isExpanded && !card.measure.isExpanded) {
      lastClosed = { card, measure: before, pageIndex: openCard.pageOf(card.id) };
    }
    return card.measure.width !== before.width || card.measure.height !== before.height;
  }

  function enter(id: string, node: LightNode): SceneCard {
    const plain = !openCard.isSpecial(id);
    const size = plain ? measureCollapsedCard(node) : openCard.measure(node);
    const card = { id, node, measure: size, plain, hasChildren: false, box: NOWHERE, round };
    cards.set(id, card);
    return card;
  }

  function linksBetween(edgeMap: EdgeMap): SceneEdge[] {
    const links: SceneEdge[] = [];
    for (const edge of edgeMap.values()) {
      const parent = cards.get(String(edge.source_node_id));
      const child = parent && cards.get(String(edge.target_node_id));
      if (child) links.push({ edge, parent, child });
    }
    return links;
  }

  /** The same nodes as before: only a card that opens or closes can have changed. */
  function updateSpecial(): SceneChange {
    let resized: SceneCard | null = null;
    for (const card of cards.values()) {
      if ((!card.plain || openCard.isSpecial(card.id)) && measure(card, card.node)) resized ??= card;
    }
    return { entered: NOTHING, left: NOTHING, leftEdges: [], resized };
  }

  function updateAll(nodes: NodeMap, edgeMap: EdgeMap, hidden: ReadonlySet<string> | null): SceneChange {
    round++;
    const entered = new Map<string, SceneCard>();
    let resized: SceneCard | null = null;
    let shown = 0;
    for (const node of visibleNodes(nodes)) {
      const id = String(node.id);
      if (hidden?.has(id)) continue;
      shown++;
      let card = cards.get(id);
      if (!card) {
        card = enter(id, node);
        entered.set(id, card);
      } else if (measure(card, node)) {
        resized ??= card;
      }
      card.hasChildren = hasChildren(nodes, node.id);
      card.round = round;
    }

    const left = new Map<string, SceneCard>();
    if (shown < cards.size) {
      for (const [id, card] of cards) if (card.round !== round) left.set(id, card);
      for (const id of left.keys()) cards.delete(id);
    }
    const leftEdges = left.size > 0 ? edges.filter(({ child }) => child.round !== round) : [];
    if (entered.size > 0 || left.size > 0 || edgeMap !== source?.edges) edges = linksBetween(edgeMap);
    return { entered, left, leftEdges, resized };
  }

  return {
    cards: cards as ReadonlyMap<string, SceneCard>,
    get edges(): readonly SceneEdge[] {
      return edges;
    },
    get lastClosed(): ClosedCard | null {
      return lastClosed;
    },

    /** Takes over what the stores hold now. The boxes stay as drawn. */
    update(nodes: NodeMap, edgeMap: EdgeMap, hidden: ReadonlySet<string> | null): SceneChange {
      const same = source?.nodes === nodes && source.edges === edgeMap && source.hidden === hidden;
      const change = same ? updateSpecial() : updateAll(nodes, edgeMap, hidden);
      source = { nodes, edges: edgeMap, hidden };
      return change;
    },

    /** The same nodes at other places; the moved records are given one by one. */
    move(nodes: NodeMap, moved: readonly LightNode[]): void {
      for (const node of moved) cards.get(String(node.id))!.node = node;
      if (source) source.nodes = nodes;
    },

    clear(): void {
      cards.clear();
      edges = [];
      lastClosed = null;
      source = null;
    },
  };
}

export type Scene = ReturnType<typeof createScene>;

/** The card's own place, where it comes to rest. */
export function restingBox({ node, measure }: Pick<SceneCard, 'node' | 'measure'>): Rect {
  return { x: node.pos_x, y: node.pos_y, w: measure.width, h: measure.height };
}

export function nodesInViewport(cards: Iterable<SceneCard>, view: Rect): SceneCard[] {
  const found: SceneCard[] = [];
  for (const card of cards) if (rectsMeet(card.box, view)) found.push(card);
  return found;
}
