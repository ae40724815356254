/** Runs before each test file of the page, since many of them share one document and none may meet what another has left. */
import { vi } from 'vitest';

vi.resetModules();
vi.useRealTimers();
vi.unstubAllGlobals();
for (const name of ['desktopAPI', 'Solid$$']) Reflect.deleteProperty(globalThis, name);
document.documentElement.replaceWith(document.implementation.createHTMLDocument().documentElement);
localStorage.clear();
sessionStorage.clear();
// The document of the tests has none.
globalThis.matchMedia ??= (media) =>
  Object.assign(new EventTarget(), { media, matches: false }) as MediaQueryList;
