import { benchAi } from './ai.ts';
import { benchCanvas } from './canvas.ts';
import { benchDeck } from './deck.ts';
import { benchHost } from './host.ts';
import { benchLibrary } from './library.ts';
import { benchStorage } from './storage.ts';

benchStorage();
benchDeck();
benchAi();
await benchHost();
await benchLibrary();
await benchCanvas();
