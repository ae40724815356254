import { expect, it } from 'vitest';
import { EMPTY_HISTORY, moved, recorded, UNDO_LIMIT, type UndoHistory } from './history.ts';

const turns = (stack: UndoHistory['undo']) => stack.map((entry) => 'turn' in entry && entry.turn);

function fill(count: number): UndoHistory {
  let history = EMPTY_HISTORY;
  for (let turn = 1; turn <= count; turn++) history = recorded(history, { turn });
  return history;
}

function move(history: UndoHistory, direction: 'undo' | 'redo'): UndoHistory {
  const entry = history[direction].at(-1)!;
  return moved(history, direction, entry, entry);
}

it('drops the oldest entry of a full stack', () => {
  const { undo } = fill(UNDO_LIMIT + 1);
  expect(undo).toHaveLength(50);
  expect(turns(undo)[0]).toBe(2);
});

it('redoes in reverse order what was undone, until something new is recorded', () => {
  const undone = move(move(move(fill(3), 'undo'), 'undo'), 'undo');
  const redone = move(move(undone, 'redo'), 'redo');
  expect([turns(redone.undo), turns(redone.redo)]).toEqual([[1, 2], [3]]);
  expect(recorded(redone, { turn: 4 }).redo).toEqual([]);
});
