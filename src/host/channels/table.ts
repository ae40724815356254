/**
 * Everything that a page can ask of the host, in the desktop window and over HTTP alike. A group file holds the handlers
 * of one namespace; a service that joins brings its own.
 */
import type { Channel, ChannelHandler } from '../../shared/api/desktopApi.ts';
import { agentHandlers } from './agents.ts';
import { aiHandlers } from './ai.ts';
import { builtinHandlers } from './builtin.ts';
import { casualHandlers } from './casual.ts';
import { coverageHandlers } from './coverage.ts';
import { dbHandlers } from './db.ts';
import { examHandlers } from './exam.ts';
import { goalHandlers } from './goals.ts';
import { guarded } from './guarded.ts';
import { insightHandlers } from './insight.ts';
import { kbHandlers } from './kb.ts';
import { learningHandlers } from './learning.ts';
import { promptHandlers } from './prompts.ts';
import { recallHandlers } from './recall.ts';
import { recapHandlers } from './recap.ts';
import { reviewHandlers } from './review.ts';
import { settingsHandlers } from './settings.ts';
import { speechHandlers } from './speech.ts';
import { systemHandlers } from './system.ts';

type HandlerTable = { [C in Channel]: ChannelHandler<C> };

const handlers: HandlerTable = {
  ...dbHandlers,
  ...settingsHandlers,
  ...systemHandlers,
  ...builtinHandlers,
  ...agentHandlers,
  ...aiHandlers,
  ...kbHandlers,
  ...learningHandlers,
  ...reviewHandlers,
  ...coverageHandlers,
  ...recallHandlers,
  ...recapHandlers,
  ...casualHandlers,
  ...examHandlers,
  ...insightHandlers,
  ...goalHandlers,
  ...promptHandlers,
  ...speechHandlers,
};

export const CHANNEL_HANDLERS = Object.fromEntries(
  Object.entries(handlers).map(([channel, run]) => [channel, guarded(channel as Channel, run)]),
) as HandlerTable;
