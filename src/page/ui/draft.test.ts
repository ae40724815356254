import { expect, it, vi } from 'vitest';
import { draftOf, keepDraft } from './draft.ts';

it('finds what was written before the page was loaded again, until it is sent', async () => {
  draftOf('chat/1').write('写了一半');
  draftOf('chat/2').write('别的');
  const afterReload = async () => {
    vi.resetModules();
    vi.spyOn(console, 'warn').mockImplementationOnce(() => {});
    return (await import('./draft.ts')).draftOf;
  };
  const again = await afterReload();
  expect(again('chat/1').text()).toBe('写了一半');
  again('chat/1').write('');
  expect((await afterReload())('chat/1').text()).toBe('');
  expect(localStorage.getItem('draft/chat/1')).toBeNull();
});

it('lets its writer go on when the browser has no room left', () => {
  vi.spyOn(console, 'warn').mockImplementationOnce(() => {});
  vi.spyOn(Storage.prototype, 'setItem').mockImplementationOnce(() => {
    throw new DOMException('', 'QuotaExceededError');
  });
  keepDraft('chat/3', '长文');
  const draft = draftOf('chat/3');
  draft.write('新的');
  expect(draft.text()).toBe('新的');
});
