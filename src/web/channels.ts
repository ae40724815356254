/** The channel table as the network may use it. */
import { callChannel, type HandlerTable, hasChannel } from '../base/calls.ts';
import type { FileChannel } from '../shared/api/desktopApi.ts';
import { DESKTOP_CALLS } from '../shared/api/desktopCalls.ts';
import { UPLOADED_CALL } from '../shared/api/messages.ts';
import { requireUploadedFile, takeUploadedCall } from './uploads.ts';

/** From the network these may name only what was uploaded. The compiler asks for each that is given a file. */
const FILE_CHANNELS: { [C in Exclude<FileChannel, keyof typeof DESKTOP_CALLS>]: true } = {
  'kb:uploadDocument': true,
  'review:readMaterial': true,
};

export function networkChannels(handlers: HandlerTable): HandlerTable {
  const channels: HandlerTable = { ...handlers, ...DESKTOP_CALLS };
  for (const channel of Object.keys(FILE_CHANNELS)) {
    if (!hasChannel(handlers, channel)) continue;
    channels[channel] = (...args) => {
      requireUploadedFile(args[0]);
      return handlers[channel]!(...args);
    };
  }
  channels[UPLOADED_CALL] = (filepath) => {
    const { channel, args } = takeUploadedCall(filepath);
    return callChannel(channels, channel, args);
  };
  return channels;
}
