/**
 * Presents one node at a time: glides to its open card, follows it while it grows, moves on to the next one and at the
 * end goes back to where the user was. The user can take the camera at any moment. It moves the view, never the nodes.
 */
import { isMotionReduced } from '../../ui/motion.ts';
import { centredOn, clamp, lerp, type Rect, type Size, type View } from '../geometry.ts';

type CameraPhase = 'focus' | 'pullback' | 'restore' | 'overview' | 'travel';

/** What the camera sees of the map, and how it acts on it. */
export interface CameraWorld {
  now(): number;
  view(): View;
  setView(view: View): void;
  size(): Size;
  /** The node's card as it is now, null for a missing node or a card without a size. */
  cardRect(nodeId: string): Rect | null;
  /** The box around every card that the map shows. */
  mapRect(): Rect | null;
  /** Closes the card that was presented, in its place. */
  collapseCard(nodeId: string): void;
  requestFrame(): void;
}

const FIT_TOP_MARGIN = 40;
const FIT_SIDE_MARGIN = 48;
const FIT_MIN_BOTTOM = 56;
const FIT_MIN_ZOOM = 12 / 13;
const FIT_MAX_ZOOM = 5;
/** On its way to another card the camera stays far enough out to show where it goes. */
const PULLBACK_MAX_ZOOM = 1;
const OVERVIEW_MIN_ZOOM = 0.1;
const OVERVIEW_MAX_ZOOM = 1.2;
/** Share of the zoom gap that following closes in one frame. */
const FOLLOW_RATE = 0.18;
const PHASE_MS: Record<CameraPhase, number> = {
  focus: 900,
  pullback: 520,
  restore: 520,
  overview: 850,
  travel: 350,
};
/** A box this small has no room for a card. */
const MIN_BOX = 40;

function easeInOutCubic(t: number): number {
  return t < 0.5 ? 4 * t ** 3 : 1 - (-2 * t + 2) ** 3 / 2;
}

/** How much of the view's edges other things cover. */
interface Covered {
  left: number;
  right: number;
  bottom: number;
}

/** The free part of the view, between its margins. */
function fitAvailBox(size: Size, { left, right, bottom }: Covered): Rect {
  return {
    x: FIT_SIDE_MARGIN + left,
    y: FIT_TOP_MARGIN,
    w: size.w - 2 * FIT_SIDE_MARGIN - left - right,
    h: size.h - FIT_TOP_MARGIN - Math.max(FIT_MIN_BOTTOM, bottom),
  };
}

function fitZoomOf(card: Rect, avail: Size): number {
  return clamp(Math.min(avail.w / card.w, avail.h / card.h), FIT_MIN_ZOOM, FIT_MAX_ZOOM);
}

function centredInFreePart(box: Rect, zoom: number, avail: Rect): View {
  const { panX, panY } = centredOn(box, zoom, avail);
  return { zoom, panX: panX + avail.x, panY: panY + avail.y };
}

/** A card that is too tall for the free part is pinned to its top, where reading begins. */
function cardView(card: Rect, zoom: number, avail: Rect): View {
  const view = centredInFreePart(card, zoom, avail);
  return card.h * zoom > avail.h ? { ...view, panY: avail.y - card.y * zoom } : view;
}

function overviewView(map: Rect, avail: Rect): View {
  const zoom = clamp(
    Math.min(avail.w / Math.max(1, map.w), avail.h / Math.max(1, map.h)),
    OVERVIEW_MIN_ZOOM,
    OVERVIEW_MAX_ZOOM,
  );
  return centredInFreePart(map, zoom, avail);
}

function lerpView(a: View, b: View, t: number): View {
  return { zoom: lerp(a.zoom, b.zoom, t), panX: lerp(a.panX, b.panX, t), panY: lerp(a.panY, b.panY, t) };
}

export function createCamera(world: CameraWorld) {
  let fitNodeId: string | null = null;
  let phase: { name: CameraPhase; from: View; start: number } | null = null;
  let covered: Covered = { left: 0, right: 0, bottom: 0 };
  /** The view to return to: remembered when presenting begins, and on its way once it has ended. */
  let entryView: View | null = null;
  let restoreTo: View | null = null;
  /** The card presented last: the way back ends on it, and then it closes. */
  let leaveId: string | null = null;
  let collapseId: string | null = null;
  let destination: View | null = null;
  let yielded = false;

  const avail = () => fitAvailBox(world.size(), covered);
  const hasRoom = (box: Size) => box.w > MIN_BOX && box.h > MIN_BOX;

  function startPhase(name: CameraPhase): void {
    phase = { name, from: world.view(), start: world.now() };
    world.requestFrame();
  }

  function captureEntryView(): void {
    entryView ??= restoreTo ?? world.view();
  }

  function collapseLeavingCard(): void {
    const id = collapseId;
    collapseId = null;
    if (id !== null) world.collapseCard(id);
  }

  function restoreTarget(): View | null {
    const card = leaveId === null ? null : world.cardRect(leaveId);
    const box = avail();
    return restoreTo && card && hasRoom(box) ? cardView(card, restoreTo.zoom, box) : restoreTo;
  }

  function phaseTarget(name: CameraPhase, box: Rect): View | null {
    if (name === 'travel') return destination;
    if (name === 'restore') return restoreTarget();
    if (name === 'overview') {
      const map = world.mapRect();
      return map && overviewView(map, box);
    }
    const card = fitNodeId === null ? null : world.cardRect(fitNodeId);
    if (!card) return null;
    const zoom = fitZoomOf(card, box);
    return cardView(card, name === 'pullback' ? Math.min(zoom, PULLBACK_MAX_ZOOM) : zoom, box);
  }

  /** One frame of a phase; false when it has no target any more. */
  function stepPhase(box: Rect): boolean {
    const { name, from, start } = phase!;
    const target = phaseTarget(name, box);
    if (!target) {
      phase = null;
      restoreTo = null;
      collapseLeavingCard();
      return false;
    }
    const progress = isMotionReduced() ? 1 : Math.min(1, (world.now() - start) / PHASE_MS[name]);
    world.setView(progress === 1 ? target : lerpView(from, target, easeInOutCubic(progress)));
    world.requestFrame();
    if (progress < 1) return true;
    if (name === 'pullback') {
      startPhase('focus');
      return true;
    }
    phase = null;
    restoreTo = null;
    if (name === 'restore') collapseLeavingCard();
    return true;
  }

  /** Keeps the presented card fitted while it changes, and rests once it is there. */
  function follow(box: Rect): void {
    const card = fitNodeId === null ? null : world.cardRect(fitNodeId);
    if (!card) return;
    const current = world.view();
    const gap = fitZoomOf(card, box) - current.zoom;
    const isOneStep = Math.abs(gap) <= 0.001 || isMotionReduced();
    const zoom = current.zoom + (isOneStep ? gap : gap * FOLLOW_RATE);
    const next = cardView(card, zoom, box);
    const moved =
      Math.abs(next.zoom - current.zoom) > 0.0001 ||
      Math.abs(next.panX - current.panX) > 0.2 ||
      Math.abs(next.panY - current.panY) > 0.2;
    if (!moved) return;
    world.setView(next);
    world.requestFrame();
  }

  function present(id: string): void {
    const first = fitNodeId === null;
    yielded = false;
    captureEntryView();
    leaveId = null;
    collapseId = null;
    restoreTo = null;
    fitNodeId = id;
    startPhase(first ? 'focus' : 'pullback');
  }

  function endPresentation(immediate: boolean): void {
    const saved = entryView;
    yielded = false;
    entryView = null;
    if (fitNodeId === null) return;
    leaveId = fitNodeId;
    collapseId = fitNodeId;
    fitNodeId = null;
    restoreTo = saved;
    if (immediate) {
      const target = restoreTarget();
      phase = null;
      collapseId = null;
      restoreTo = null;
      if (target) world.setView(target);
      world.requestFrame();
    } else if (saved) {
      startPhase('restore');
    } else {
      phase = null;
      collapseLeavingCard();
    }
  }

  return {
    /** One frame's move. */
    step(): void {
      const box = avail();
      if (yielded || !hasRoom(box)) {
        collapseLeavingCard();
        // With nothing presented the camera has no more to yield; the map may be rescued again.
        if (fitNodeId === null) yielded = false;
        return;
      }
      if (phase && stepPhase(box)) return;
      follow(box);
    },

    setFitNode(id: string | null, immediate = false): void {
      if (id === null) endPresentation(immediate);
      else if (id !== fitNodeId) present(id);
    },

    playbackOverview(): void {
      yielded = false;
      captureEntryView();
      startPhase('overview');
    },

    refocusPresentation(): void {
      if (fitNodeId === null) return;
      yielded = false;
      startPhase('focus');
    },

    yieldToUser(): void {
      if (fitNodeId === null && !phase && !entryView) return;
      phase = null;
      if (fitNodeId === null && restoreTo) {
        restoreTo = null;
        entryView = null;
      }
      yielded = true;
    },

    /** Goes to a view that the user has asked for. */
    travelTo(view: View): void {
      collapseLeavingCard();
      restoreTo = null;
      destination = view;
      startPhase('travel');
    },

    setCovered(change: Partial<Covered>): void {
      covered = { ...covered, ...change };
      world.requestFrame();
    },

    isPresented: (id: string) => id === fitNodeId,
    fitAvailBox: avail,
    /** Whether the view is the camera's or the user's own affair, so that nothing else may move it. */
    holdsView: () => phase !== null || yielded,
  };
}
