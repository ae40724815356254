/**
 * The decks of an open map. It opens without them, since closed cards show none: what somebody needs comes at once, the
 * rest quietly afterwards. Until then a node's deck is null, which nobody may take for an empty one.
 */
import type { LightNode } from '../../shared/records/mindmap.ts';
import type { NodeMap } from '../../shared/tree.ts';
import { clamp } from '../canvas/geometry.ts';
import { fetchSlideLayouter } from '../canvas/markdown/slideLayouter.ts';
import type { MindmapStore } from '../canvas/stores.ts';
import { cleanChannelError } from '../ui/text.ts';

/** Decks asked for at a time: as many as come within a moment, so that nothing else has to wait for them. */
const FIRST_PIECE = 25;
const LARGEST_PIECE = 200;
const MOMENT_MS = 100;
const PAUSE_MS = 30;

type Texts = Map<string, { description: string }>;

export function createDecks(mm: MindmapStore, isShown: () => boolean) {
  const onTheirWay = new Map<string, Promise<void>>();
  /** When the nodes whose decks were read had been written last. */
  const writtenAt = new Map<string, string>();
  let all: Promise<void> | null = null;
  /** How often the map was read again. */
  let readings = 0;

  const isMissing = (key: string) => mm.mindmapState.nodes.get(key)?.description === null;

  async function read(keys: readonly string[]): Promise<Texts> {
    if (keys.length === 0) return new Map();
    const [decks] = await Promise.all([desktopAPI.db.getDecks(keys.map(Number)), fetchSlideLayouter()]);
    for (const { id, written_at } of decks) writtenAt.set(String(id), written_at);
    return new Map(decks.map(({ id, description }) => [String(id), { description }]));
  }

  async function take(keys: readonly string[]): Promise<void> {
    try {
      let decks: Texts;
      let reading: number;
      // A map that was read again meanwhile may be newer than these decks.
      do {
        reading = readings;
        decks = await read(keys);
      } while (reading !== readings);
      // What a change has brought meanwhile is newer too.
      mm.updateNodes(new Map([...decks].filter(([key]) => isMissing(key))));
    } finally {
      for (const key of keys) onTheirWay.delete(key);
    }
  }

  async function bring(keys: Iterable<string>): Promise<void> {
    const wanted = [...keys].filter(isMissing);
    const asked = wanted.filter((key) => !onTheirWay.has(key));
    if (asked.length > 0) {
      const coming = take(asked);
      for (const key of asked) onTheirWay.set(key, coming);
    }
    await Promise.all(new Set(wanted.map((key) => onTheirWay.get(key))));
  }

  async function bringPiecewise(): Promise<void> {
    const asked = new Set<string>();
    let reading = readings;
    for (let size = FIRST_PIECE; ; ) {
      await new Promise((resolve) => setTimeout(resolve, PAUSE_MS));
      if (!isShown()) return;
      // A map that was read again may miss decks that had come.
      if (reading !== readings) asked.clear();
      reading = readings;
      const rest = [...mm.mindmapState.nodes.keys()].filter((key) => isMissing(key) && !asked.has(key));
      if (rest.length === 0) return;
      const piece = rest.slice(0, size);
      for (const key of piece) asked.add(key);
      const start = performance.now();
      await bring(piece);
      const isQuick = performance.now() - start < MOMENT_MS;
      size = clamp(Math.round(isQuick ? size * 2 : size / 2), 1, LARGEST_PIECE);
    }
  }

  return {
    /** Rejects when the host is away. */
    bring,
    /** Every deck of the map, piece by piece, as long as it is shown. Rejects when the host is away. */
    bringAll(): Promise<void> {
      all ??= bringPiecewise().finally(() => {
        all = null;
      });
      return all;
    },
    /** For what the user has asked for. False when it can't be had, which the user is told. */
    async need(keys: Iterable<string>): Promise<boolean> {
      try {
        await bring(keys);
        return true;
      } catch (error) {
        alert(`没有读到卡片的讲解：${cleanChannelError(error)}`);
        return false;
      }
    },

    /** Gives a map that was read again the decks that were here, read anew where they may have changed. */
    async carryOver(loaded: NodeMap): Promise<NodeMap> {
      const { nodes } = mm.mindmapState;
      const known = [...loaded].filter(
        ([key, node]) => node.description === null && nodes.get(key)?.description,
      );
      const changed = known.filter(([key, node]) => writtenAt.get(key) !== node.updated_at);
      const fresh = await read(changed.map(([key]) => key));
      const next = new Map<string, LightNode>(loaded);
      for (const [key, node] of known) {
        next.set(key, { ...node, description: nodes.get(key)!.description, ...fresh.get(key) });
      }
      readings++;
      return next;
    },
  };
}

export type MapDecks = ReturnType<typeof createDecks>;
