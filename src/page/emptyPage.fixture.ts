/** Runs before each test file of the page, since many of them share one document and none may meet what another has left. */
import { vi } from 'vitest';

vi.resetModules();
vi.useRealTimers();
vi.unstubAllGlobals();
Reflect.deleteProperty(globalThis, 'desktopAPI');
document.documentElement.replaceWith(document.implementation.createHTMLDocument().documentElement);
localStorage.clear();
sessionStorage.clear();
