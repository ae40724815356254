/** The undo history of one open map. The host takes a step back whole, or it fails and stays where it was. */
import { batch, createSignal } from 'solid-js';
import { isUnchanged, type MapChange, reversed } from '../../shared/records/mapChange.ts';
import { isRearranged } from './changes.ts';
import { changeFailed } from './failures.ts';
import {
  type Direction,
  EMPTY_HISTORY,
  type Entry,
  entriesOfTurn,
  isMarkerOf,
  isNewestTurn,
  moved,
  recorded,
  recordedAnswer,
  type Step,
  withEarlier,
} from './history.ts';
import type { OpenMap } from './openMap.ts';

const NAMES: Record<Direction, string> = { undo: '撤销', redo: '重做' };

export function createUndoManager(map: OpenMap) {
  const [history, setHistory] = createSignal(EMPTY_HISTORY);
  let lastTurn = 0;

  const record = (entry: Entry) => void setHistory((before) => recorded(before, entry));

  /** Whether it has done more than to write on cards that are gone. */
  const isLeft = ({ change: { nodes } }: Step) =>
    nodes.length === 0 || nodes.some(({ id, after }) => !after || map.mm.mindmapState.nodes.has(String(id)));
  const isNewestAiTurn = (turn: number) => isNewestTurn(history(), turn, isLeft);

  /** Marks where the changes of an AI turn begin; gives the turn's number. */
  function pushAiTurnMarker(turn = lastTurn + 1, isOneStep = false): number {
    lastTurn = Math.max(lastTurn, turn);
    record({ turn, isOneStep });
    return turn;
  }

  /** Gives the step that reverses this one. */
  async function takeBack(step: Step): Promise<Step> {
    const change = await desktopAPI.db.takeBack(step.change);
    // Another device may have left nothing to do. It may also bring back what was missing, so nothing is forgotten.
    if (isUnchanged(change)) return { ...step, change: reversed(step.change) };
    const reverse = map.show(change, step.folding);
    if (change.nodes.some((node) => !node.after)) map.cv.clearSelection();
    if (isRearranged(change)) map.relayout(foldedCard(change));
    return reverse;
  }

  /** Whether there was a step and it has succeeded. */
  async function step(direction: Direction, entry = history()[direction].at(-1)): Promise<boolean> {
    if (!entry) return false;
    try {
      const reverse = 'turn' in entry ? entry : await takeBack(entry);
      setHistory((before) => moved(before, direction, entry, reverse));
      return true;
    } catch (error) {
      changeFailed(map, NAMES[direction], error);
      return false;
    }
  }

  /** A marker is no step: each press of the key undoes or redoes something. */
  async function passMarkers(direction: Direction): Promise<void> {
    while ('turn' in (history()[direction].at(-1) ?? {})) await step(direction);
  }

  return {
    canUndo: () => history().undo.length > 0,
    canRedo: () => history().redo.length > 0,
    /** Whether the newest step here has deleted the root, and all cards with it. */
    hasEmptiedMap: () => hasDeletedRoot(history().undo.at(-1)),
    undo: () => map.inTurn(async () => void ((await step('undo')) && (await passMarkers('undo')))),
    redo: () =>
      map.inTurn(async () => {
        await passMarkers('redo');
        await step('redo');
      }),
    clearUndoHistory: () => void setHistory(EMPTY_HISTORY),

    record: (step: Step) => record(step),
    recordAnswer: (step: Step) => void setHistory((before) => recordedAnswer(before, step)),

    pushAiTurnMarker,
    /** For a turn of which all is known. */
    recordTurn: (step: Step) =>
      batch(() => {
        const turn = pushAiTurnMarker(lastTurn + 1, true);
        record(step);
        return turn;
      }),
    /** For turns of an earlier day, the newest last: what was done since is undone before them. Gives their numbers. */
    recordEarlierTurns(steps: readonly Step[]): number[] {
      const turns = steps.map(() => ++lastTurn);
      setHistory((before) =>
        withEarlier(
          before,
          steps.flatMap((step, index) => [{ turn: turns[index]!, isOneStep: true }, step]),
        ),
      );
      return turns;
    },
    /** Only the newest turn can be undone as a whole. */
    isNewestAiTurn,
    /** Leaves alone what was done by hand since a turn of which all is known. */
    undoAiTurn: (turn: number) =>
      map.inTurn(async () => {
        if (!isNewestAiTurn(turn)) return;
        for (const entry of entriesOfTurn(history(), turn)) if (!(await step('undo', entry))) return;
        setHistory(({ undo, redo }) => ({ undo: undo.filter((entry) => !isMarkerOf(entry, turn)), redo }));
      }),
  };
}

export type UndoManager = ReturnType<typeof createUndoManager>;

function hasDeletedRoot(entry: Entry | undefined): boolean {
  if (!entry || 'turn' in entry) return false;
  return entry.change.nodes.some(({ before, after }) => !after && before.node_type === 'root');
}

/** The card that a step has folded or unfolded, which then keeps its place. */
function foldedCard({ nodes }: MapChange): string | undefined {
  const [node] = nodes;
  return node?.before && node.after && 'collapsed' in node.after ? String(node.id) : undefined;
}
