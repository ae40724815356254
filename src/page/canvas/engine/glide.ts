/**
 * The way from one layout to the next. The store holds where cards belong; here they travel there. Places and sizes keep
 * one pace, so cards that are apart before and after stay apart on the way: a card that opens pushes its neighbours
 * aside. Cards that appear grow out of their parent, and cards that go shrink back into it.
 */
import { isMotionReduced } from '../../ui/motion.ts';
import { lerpRect, type Rect, rectsMeet, rightMiddle } from '../geometry.ts';
import { restingBox, type Scene, type SceneCard, type SceneChange, type SceneEdge } from './scene.ts';

const GLIDE_MS = 350;
/** When the page stalls, the cards wait instead of leaping. */
const LONGEST_STEP_MS = 34;
/** A layout that moves no card further than this stands still. */
const STILL = 0.5;
/** With more cards than this, only those travel that are seen, and only the seen ones come and go by way of their parent. */
const MANY_CARDS = 500;

interface Flight {
  from: Rect;
  /** Into which point a card that is no longer shown vanishes. */
  exit?: Rect;
  /** Milliseconds on the way. */
  elapsed: number;
}

function easeOutCubic(t: number): number {
  return 1 - (1 - t) ** 3;
}

export function createGlide(scene: Scene) {
  const flights = new Map<SceneCard, Flight>();
  /** Cards that are no longer part of the map, on their way into their parent. */
  let leaving: readonly SceneCard[] = [];
  let leavingEdges: readonly SceneEdge[] = [];
  /** The card under the user's finger, which no layout takes away. */
  let held: SceneCard | null = null;
  /** Cards that a hand has moved, until they are home again. */
  const astray = new Set<SceneCard>();
  /** Null at rest, so that a long layout doesn't eat the beginning of the glide. */
  let lastStep: number | null = null;

  function fly(card: SceneCard, from: Rect, exit?: Rect): void {
    card.box = { ...from };
    flights.set(card, { from, exit, elapsed: 0 });
  }

  /** The card goes back to its own place. */
  function letGo(id: string): void {
    if (held?.id !== id) return;
    fly(held, held.box);
    held = null;
  }

  return {
    get running(): boolean {
      return flights.size > 0;
    },
    isAstray: (card: SceneCard) => astray.has(card),
    get leaving(): readonly SceneCard[] {
      return leaving;
    },
    get leavingEdges(): readonly SceneEdge[] {
      return leavingEdges;
    },

    /** Sends every card from where it is drawn now to its place in the new layout. */
    start({ entered, left, leftEdges }: SceneChange, inView: Rect): void {
      const gone =
        leaving.length === 0 ? left : new Map([...leaving.map((card) => [card.id, card] as const), ...left]);
      const many = scene.cards.size + gone.size > MANY_CARDS;
      const isSeen = (box: Rect) => !many || rectsMeet(box, inView);
      const entrance = doorFinder(scene, entered, (card) => card.box);
      const exit = doorFinder(scene, gone, restingBox);
      flights.clear();
      for (const card of scene.cards.values()) {
        if (card === held) continue;
        const before = card.box;
        place(card);
        const from = entered.has(card.id)
          ? isSeen(card.box) && (gone.get(card.id)?.box ?? entrance(card))
          : (isSeen(before) || isSeen(card.box)) && before;
        if (from && isAway(from, card)) fly(card, from);
        else astray.delete(card);
      }
      leaving = [...gone.values()].filter((card) => {
        const door = !scene.cards.has(card.id) && isSeen(card.box) && exit(card);
        if (door) fly(card, card.box, door);
        return Boolean(door);
      });
      leavingEdges = [...leavingEdges, ...leftEdges].filter(({ child }) => flights.has(child));
    },

    /** Every card is where it belongs, at once. */
    finish(): void {
      for (const card of flights.keys()) {
        card.box = restingBox(card);
        astray.delete(card);
      }
      flights.clear();
      leaving = [];
      leavingEdges = [];
    },

    /** Takes over places that have changed without a layout. */
    settle(): void {
      for (const card of scene.cards.values()) if (card !== held && !flights.has(card)) place(card);
    },

    step(now: number): void {
      const passed = lastStep === null ? 0 : Math.min(now - lastStep, LONGEST_STEP_MS);
      lastStep = now;
      for (const [card, flight] of flights) {
        flight.elapsed += passed;
        const progress = isMotionReduced() ? 1 : Math.min(1, flight.elapsed / GLIDE_MS);
        const to = flight.exit ?? restingBox(card);
        card.box = progress < 1 ? lerpRect(flight.from, to, easeOutCubic(progress)) : to;
        if (progress === 1) {
          flights.delete(card);
          astray.delete(card);
        }
      }
      if (flights.size === 0) {
        leaving = [];
        leavingEdges = [];
        lastStep = null;
      }
    },

    /** Keeps a card at the given place until it is let go. */
    hold(card: SceneCard, x: number, y: number): void {
      if (held && held !== card) letGo(held.id);
      flights.delete(card);
      held = card;
      astray.add(card);
      card.box = { ...restingBox(card), x, y };
    },
    letGo,
  };
}

export type Glide = ReturnType<typeof createGlide>;

/** Most cards of a large map are already there, and get no new box. */
function place(card: SceneCard): void {
  const { box, node, measure } = card;
  const there =
    box.x === node.pos_x && box.y === node.pos_y && box.w === measure.width && box.h === measure.height;
  if (!there) card.box = restingBox(card);
}

function isAway({ x, y, w, h }: Rect, { node, measure }: SceneCard): boolean {
  return (
    Math.abs(x - node.pos_x) > STILL ||
    Math.abs(y - node.pos_y) > STILL ||
    Math.abs(w - measure.width) > STILL ||
    Math.abs(h - measure.height) > STILL
  );
}

/**
 * Where a card comes from or goes to that is shown only before or only after: the point on the nearest card that stays at
 * which its edges begin.
 */
function doorFinder(
  scene: Scene,
  passing: ReadonlyMap<string, SceneCard>,
  boxOf: (card: SceneCard) => Rect,
): (card: SceneCard) => Rect | null {
  const doors = new Map<SceneCard, Rect | null>();
  function doorOf(card: SceneCard): Rect | null {
    const known = doors.get(card);
    if (known !== undefined) return known;
    const parentId = String(card.node.parent_id);
    const parent = scene.cards.get(parentId);
    const passingParent = passing.get(parentId);
    const door = passingParent
      ? doorOf(passingParent)
      : parent
        ? { ...rightMiddle(boxOf(parent)), w: 0, h: 0 }
        : null;
    doors.set(card, door);
    return door;
  }
  return doorOf;
}
