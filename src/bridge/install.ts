/** Gives the page its `desktopAPI`. The page imports this before everything else, which may use it while loading. */
import { installDesktopBridge } from './desktop.ts';
import { fetchFirstAnswers } from './firstAnswers.ts';
import { installWebBridge, isWebMode } from './webBridge.ts';

if (!installDesktopBridge()) installWebBridge();
if (isWebMode()) fetchFirstAnswers();
