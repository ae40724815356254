/** Runs before each test file of the page, since many of them share one document and none may meet what another has left. */
import { afterAll, vi } from 'vitest';

vi.resetModules();
vi.useRealTimers();
vi.unstubAllGlobals();
for (const name of ['desktopAPI', 'Solid$$']) Reflect.deleteProperty(globalThis, name);
document.documentElement.replaceWith(document.implementation.createHTMLDocument().documentElement);
localStorage.clear();
sessionStorage.clear();
history.replaceState(null, '', '/');
// The document of the tests has none.
globalThis.matchMedia ??= (media) =>
  Object.assign(new EventTarget(), { media, matches: false }) as MediaQueryList;

// What a module listens to for as long as the page lives, in a test must end with it.
for (const target of [window, document] as EventTarget[]) {
  const { addEventListener } = target;
  const added: Parameters<typeof addEventListener>[] = [];
  target.addEventListener = (...listener) => {
    added.push(listener);
    addEventListener.apply(target, listener);
  };
  afterAll(() => {
    target.addEventListener = addEventListener;
    for (const listener of added) target.removeEventListener(...listener);
  });
}
// Here Solid notes to which events of the document it listens.
Reflect.deleteProperty(document, '_$DX_DELEGATE');
