/** The channel table as the network may use it. */
import { callChannel, type HandlerTable, hasChannel } from '../base/calls.ts';
import { DESKTOP_CALLS } from '../shared/api/desktopCalls.ts';
import { UPLOADED_CALL } from '../shared/api/messages.ts';
import { requireUploadedFile, takeUploadedCall } from './uploads.ts';

/** These read a file of this computer: from the network they may name only what was uploaded. */
const FILE_CHANNELS = ['kb:uploadDocument', 'review:readMaterial'];

export function networkChannels(handlers: HandlerTable): HandlerTable {
  const channels: HandlerTable = { ...handlers, ...DESKTOP_CALLS };
  for (const channel of FILE_CHANNELS) {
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
