import { benchAi } from './ai.ts';
import { benchCanvas } from './canvas.ts';
import { benchDeck } from './deck.ts';
import { benchHost } from './host.ts';
import { benchLibrary } from './library.ts';
import { benchOpening } from './opening.ts';
import { benchPractice } from './practice.ts';
import { benchStorage } from './storage.ts';

await benchStorage();
benchDeck();
await benchAi();
await benchPractice();
await benchHost();
await benchLibrary();
await benchCanvas();
await benchOpening();
