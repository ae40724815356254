import { expect, it } from 'vitest';
import { EMPTY_HISTORY, moved, recorded, UNDO_LIMIT, type UndoCommand } from './history.ts';

const marker = (id: number): UndoCommand => ({ type: 'AI_TURN_MARKER', id });
const ids = (stack: readonly UndoCommand[]) => stack.map((command) => 'id' in command && command.id);

function fill(count: number) {
  let history = EMPTY_HISTORY;
  for (let id = 1; id <= count; id++) history = recorded(history, marker(id));
  return history;
}

function move(history: ReturnType<typeof fill>, direction: 'undo' | 'redo') {
  const command = history[direction].at(-1)!;
  return moved(history, direction, command, command);
}

it('drops the oldest command of a full stack', () => {
  const { undo } = fill(UNDO_LIMIT + 1);
  expect(undo).toHaveLength(50);
  expect(ids(undo)[0]).toBe(2);
});

it('redoes in reverse order what was undone, until something new is recorded', () => {
  const undone = move(move(move(fill(3), 'undo'), 'undo'), 'undo');
  const redone = move(move(undone, 'redo'), 'redo');
  expect([ids(redone.undo), ids(redone.redo)]).toEqual([[1, 2], [3]]);
  expect(recorded(redone, marker(4)).redo).toEqual([]);
});
