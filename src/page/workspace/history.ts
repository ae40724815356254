/** The two stacks of an undo history and what lies on them, without what the steps do. */
import type { MapChange } from '../../shared/records/mapChange.ts';
import type { Folding } from './changes.ts';

export const UNDO_LIMIT = 50;

/** A change of the map, and how its cards were folded on this page before. */
export interface Step {
  change: MapChange;
  folding: Folding;
}

/** Here the changes of an AI turn begin. */
interface TurnMarker {
  turn: number;
  /** The step that follows is the whole turn: whatever comes later was done by hand. */
  isOneStep?: boolean;
}

export type Entry = Step | TurnMarker;

export type Direction = 'undo' | 'redo';

/** The newest entry comes last. */
export type UndoHistory = Readonly<Record<Direction, readonly Entry[]>>;

export const EMPTY_HISTORY: UndoHistory = { undo: [], redo: [] };

const pushed = (stack: readonly Entry[], entry: Entry) => [...stack, entry].slice(-UNDO_LIMIT);

/** Puts what was done before this page began below everything else. */
export function withEarlier({ undo, redo }: UndoHistory, entries: readonly Entry[]): UndoHistory {
  return { undo: [...entries, ...undo].slice(-UNDO_LIMIT), redo };
}

/** A new entry ends the way forward. */
export function recorded(history: UndoHistory, entry: Entry): UndoHistory {
  return { undo: pushed(history.undo, entry), redo: [] };
}

/** Takes an entry that was carried out off its stack and puts what reverses it onto the other one. */
export function moved(history: UndoHistory, direction: Direction, entry: Entry, reverse: Entry): UndoHistory {
  const from = history[direction].filter((each) => each !== entry);
  return direction === 'undo'
    ? { undo: from, redo: pushed(history.redo, reverse) }
    : { undo: pushed(history.undo, reverse), redo: from };
}

/** Whether an AI turn is the newest one that can still be undone. Another device may have left nothing of later ones. */
export function isNewestTurn({ undo }: UndoHistory, turn: number, isLeft: (step: Step) => boolean): boolean {
  const newest = undo.findLastIndex((entry) => !('turn' in entry) && isLeft(entry));
  const marker = undo.slice(0, newest + 1).findLast((entry) => 'turn' in entry);
  return marker !== undefined && isMarkerOf(marker, turn);
}

export const isMarkerOf = (entry: Entry, turn: number) => 'turn' in entry && entry.turn === turn;

/** What undoes a turn, in this order. */
export function entriesOfTurn({ undo }: UndoHistory, turn: number): readonly Entry[] {
  const start = undo.findLastIndex((entry) => isMarkerOf(entry, turn));
  const marker = undo[start] as TurnMarker;
  return undo.slice(start + 1, marker.isOneStep ? start + 2 : undefined).toReversed();
}

/** The answer to a question that has just been asked belongs to it: they go and come back together. */
export function recordedAnswer(history: UndoHistory, answer: Step): UndoHistory {
  const newest = history.undo.at(-1);
  if (!newest || 'turn' in newest || !answersStep(newest.change, answer.change)) {
    return recorded(history, answer);
  }
  const change = { ...newest.change, nodes: [...newest.change.nodes, ...answer.change.nodes] };
  return { ...history, undo: history.undo.with(-1, { ...newest, change }) };
}

/** Whether a step has made the only card that a change writes on. */
function answersStep(step: MapChange, { nodes }: MapChange): boolean {
  const made = step.nodes.flatMap(({ id, before }) => (before ? [] : id));
  return nodes.every(({ id, before }) => before && made.includes(id));
}
