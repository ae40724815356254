import { createSignal, Show } from 'solid-js';
import { render } from 'solid-js/web';
import { expect, it, vi } from 'vitest';
import { eventually } from '../../shared/eventually.fixture.ts';
import { onDemand } from './onDemand.tsx';

it('can be closed when its code did not come, and is fetched again at the next opening', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const Editor = () => 'editor';
  const load = vi.fn().mockRejectedValueOnce(new Error('offline')).mockResolvedValue(Editor);
  const OnDemand = onDemand<{ onClose: () => void }>(load);
  const [open, setOpen] = createSignal(true);
  const unmount = render(
    () => (
      <Show when={open()}>
        <OnDemand onClose={() => setOpen(false)} />
      </Show>
    ),
    document.body,
  );
  const message = () => document.querySelector('[role=alert]');
  await eventually(() => expect(message()).not.toBeNull());
  document.querySelector<HTMLElement>('[title=关闭]')!.click();
  expect(message()).toBeNull();
  setOpen(true);
  await eventually(() => expect(document.body.textContent).toBe('editor'));
  expect(load).toHaveBeenCalledTimes(2);
  unmount();
});

it.each([
  ['loads the whole page where its code never comes and the host answers', true, false, 1],
  ['stays where nobody answers', false, false, 0],
  ['stays when its code comes now', true, true, 0],
])('%s', async (_, answers, comes, reloads) => {
  vi.spyOn(console, 'error').mockReturnValue();
  const reload = vi.fn();
  vi.stubGlobal('location', { reload });
  vi.stubGlobal('fetch', async () => {
    if (!answers) throw new TypeError('Failed to fetch');
  });
  const load = vi.fn().mockRejectedValue(new Error('offline'));
  const OnDemand = onDemand(load);
  const unmount = render(() => <OnDemand />, document.body);
  const again = () => document.querySelector<HTMLElement>('[role=alert] button');
  await eventually(() => expect(again()).not.toBeNull());
  const first = again()!;
  if (comes) load.mockResolvedValue(() => 'editor');
  first.click();
  await eventually(() => expect(again()).not.toBe(first));
  expect(reload).toHaveBeenCalledTimes(reloads);
  unmount();
  vi.unstubAllGlobals();
});
