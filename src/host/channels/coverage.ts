import type { ChannelGroup } from '../../shared/api/desktopApi.ts';

const notYet = (): never => {
  throw new Error('这一项正在搭建');
};

export const coverageHandlers: ChannelGroup<'coverage'> = {
  'coverage:get': notYet,
  'coverage:evaluate': notYet,
  'coverage:fillGaps': notYet,
  'coverage:fillMindmap': notYet,
  'coverage:fillStatus': notYet,
  'coverage:abortFill': notYet,
};
