import { beforeAll, expect, it, vi } from 'vitest';
import type { PageMessage } from '../shared/api/messages.ts';
import { installDesktopBridge } from './desktop.ts';

const sent: PageMessage[] = [];
const tell = (message: unknown) => globalThis.quorvantileToPage!(JSON.stringify(message));

beforeAll(() => {
  vi.stubGlobal('matchMedia', () => new EventTarget());
  globalThis.quorvantileToHost = (text) => sent.push(JSON.parse(text));
  expect(installDesktopBridge()).toBe(true);
});

it('gives every call its own answer, in whatever order they come', async () => {
  const calls = [desktopAPI.db.getMindmap(1), desktopAPI.db.listMindmaps(), desktopAPI.db.deleteMindmap(3)];
  const [first, second, third] = sent.splice(0);
  expect(first).toMatchObject({ channel: 'db:getMindmap', args: [1] });
  tell({ id: third!.id });
  tell({ id: second!.id, error: '读不出来' });
  tell({ id: first!.id, result: null });
  expect(await Promise.allSettled(calls)).toEqual([
    { status: 'fulfilled', value: null },
    { status: 'rejected', reason: new Error('读不出来') },
    { status: 'fulfilled', value: undefined },
  ]);
});

it('counts every subscription, and a listener that fails stops no other', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const listener = vi.fn();
  desktopAPI.onTaskProgress(() => {
    throw new Error();
  });
  const endFirst = desktopAPI.onTaskProgress(listener);
  desktopAPI.onTaskProgress(listener);
  tell({ channel: 'task:progress', payload: { id: 1, progress: 5 } });
  expect(listener).toHaveBeenCalledTimes(2);
  endFirst();
  endFirst();
  tell({ channel: 'task:progress', payload: { id: 1, progress: 6 } });
  expect(listener).toHaveBeenCalledTimes(3);
  expect(listener).toHaveBeenLastCalledWith({ id: 1, progress: 6 });
});

it('keeps the subscriptions of a namespace beside its methods', () => {
  sent.length = 0;
  const listener = vi.fn();
  const end = desktopAPI.asr.onStreamResult(listener);
  const result = { id: 'a', committed: '你好', partial: '' };
  tell({ channel: 'asr:stream:result', payload: result });
  end();
  tell({ channel: 'asr:stream:result', payload: result });
  expect(listener.mock.calls).toEqual([[result]]);
  expect(sent).toEqual([]);
  desktopAPI.asr.streamClose('a').catch(() => {});
  expect(sent).toMatchObject([{ channel: 'asr:streamClose', args: ['a'] }]);
});

it.each([
  ['Ctrl+T', { key: 't', ctrlKey: true }, true],
  ['Ctrl+Shift+N', { key: 'N', ctrlKey: true, shiftKey: true }, true],
  ['F1', { key: 'F1' }, true],
  ['Ctrl+C', { key: 'c', ctrlKey: true }, false],
  ['AltGr+S', { key: 's', ctrlKey: true, altKey: true }, false],
  ['t', { key: 't' }, false],
])('keeps the windows and dialogs of the browser away: %s', (_, init, isKept) => {
  // Also out of a panel that keeps its keys to itself.
  document.body.onkeydown = (event) => event.stopPropagation();
  const event = new KeyboardEvent('keydown', { ...init, bubbles: true, cancelable: true });
  document.body.dispatchEvent(event);
  document.body.onkeydown = null;
  expect(event.defaultPrevented).toBe(isKept);
});

it("shows the browser's menu on text and links only", () => {
  document.body.innerHTML = '<p>文字</p><a href="#">链接</a><textarea></textarea>';
  const [paragraph, link, field] = document.body.children as unknown as [Element, Element, Element];
  const hasMenu = (on: Element) =>
    on.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true }));
  expect([paragraph, link, field].map(hasMenu)).toEqual([false, true, true]);
  getSelection()!.selectAllChildren(paragraph);
  expect(hasMenu(paragraph)).toBe(true);
});
