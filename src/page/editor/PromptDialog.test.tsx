import { render } from 'solid-js/web';
import { afterEach, expect, it, vi } from 'vitest';
import { eventually } from '../../shared/eventually.fixture.ts';
import { typeInto } from '../ui/hands.fixture.ts';
import { createPromptDialog } from './PromptDialog.tsx';

let dispose: () => void;
afterEach(() => dispose());

function openDialogs() {
  const { openPromptDialog, PromptDialogs } = createPromptDialog();
  dispose = render(() => <PromptDialogs />, document.body);
  return openPromptDialog;
}

const input = () => document.querySelector<HTMLInputElement>('.prompt-dialog input')!;

function press(key: string, isComposing = false): void {
  input().dispatchEvent(new KeyboardEvent('keydown', { key, isComposing, bubbles: true, cancelable: true }));
}

const type = (text: string) => typeInto(input(), text);

it('leaves Enter and Escape to the input method while it composes', async () => {
  const answer = vi.fn();
  const asked = openDialogs()({ title: '问' }).then(answer);
  await eventually(() => expect(input()).not.toBeNull());
  type('guang');
  press('Enter', true);
  press('Escape', true);
  await Promise.resolve();
  expect(input()).not.toBeNull();
  type('光');
  press('Enter');
  await asked;
  expect(answer).toHaveBeenCalledWith('光');
});

it('asks one question after the other, and tells no answer from a cancelled one', async () => {
  const ask = openDialogs();
  const answers = Promise.all([
    ask({ title: '一', text: '一' }),
    ask({ title: '二', text: '二', allowEmpty: true }),
    ask({ title: '三', text: '三', allowEmpty: true }),
    ask({ title: '四' }),
  ]);
  for (const [text, key] of [
    ['一', 'Escape'],
    ['二', 'Enter'],
    ['三', 'Escape'],
    ['', 'Enter'],
  ] as const) {
    await eventually(() => expect(input()?.value).toBe(text));
    type('');
    press(key);
  }
  expect(await answers).toEqual([null, '', null, null]);
});
