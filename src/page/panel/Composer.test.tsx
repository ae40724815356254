import { createSignal } from 'solid-js';
import { render } from 'solid-js/web';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { keepKeys } from '../ui/keepKeys.ts';
import { Composer } from './Composer.tsx';

const [text, setText] = createSignal('');
const [busy, setBusy] = createSignal(false);
const [recording, setRecording] = createSignal(false);
const onSend = vi.fn();
const onWindowKey = vi.fn();
let unmount: () => void;
let box: HTMLTextAreaElement;

beforeEach(() => {
  onSend.mockClear();
  onWindowKey.mockClear();
  window.addEventListener('keydown', onWindowKey);
  const voice = { recording, listening: () => false, error: () => '', toggle() {} };
  const Panel = () => {
    let panel!: HTMLDivElement;
    keepKeys(() => panel);
    return (
      <div ref={panel}>
        <Composer
          ref={(element) => {
            box = element;
          }}
          text={text()}
          onText={setText}
          placeholder="说点什么"
          busy={busy()}
          busyText="正在想这一句"
          onSend={onSend}
          voice={voice}
        />
      </div>
    );
  };
  unmount = render(() => <Panel />, document.body);
});
afterEach(() => {
  unmount();
  window.removeEventListener('keydown', onWindowKey);
});

const press = (key: string, more: KeyboardEventInit = {}, on: Element = box) =>
  on.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...more }));

it('sends with the Enter key what may be sent now', () => {
  setText('  ');
  press('Enter');
  setText('为什么？');
  press('Enter', { shiftKey: true });
  press('Enter', { isComposing: true });
  setRecording(true);
  press('Enter');
  setRecording(false);
  setBusy(true);
  press('Enter');
  expect(onSend).not.toHaveBeenCalled();
  setBusy(false);
  press('Enter');
  expect(onSend).toHaveBeenCalledTimes(1);
});

it('leaves the map no key after a click in the panel, though what was clicked has gone', () => {
  box.dispatchEvent(new Event('pointerdown', { bubbles: true }));
  press('Backspace', {}, document.body);
  expect(onWindowKey).not.toHaveBeenCalled();
  document.body.dispatchEvent(new Event('pointerdown', { bubbles: true }));
  press('Backspace', {}, document.body);
  expect(onWindowKey).toHaveBeenCalledTimes(1);
});

it('asks before the window is closed while an answer is awaited', () => {
  const isAsked = () => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }));
  expect(isAsked()).toBe(false);
  setBusy(true);
  expect(isAsked()).toBe(true);
  vi.stubGlobal('__QUORVANTILE_WEB__', true);
  expect(isAsked()).toBe(false);
  vi.unstubAllGlobals();
  setBusy(false);
});
