/** The channel table as the network may use it. */
import { callChannel, type HandlerTable, hasChannel } from '../base/calls.ts';
import { UPLOADED_CALL } from '../shared/api/messages.ts';
import { requireUploadedFile, takeUploadedCall } from './uploads.ts';

/** Answers for what only makes sense on the desktop: a phone must not close the computer's window. */
const WEB_CHANNEL_STUBS: HandlerTable = {
  'kb:openFileDialog': () => null,
  'kb:openFile': () => null,
  'window:minimize': () => null,
  'window:maximize': () => null,
  'window:unmaximize': () => null,
  'window:close': () => null,
  'window:isMaximized': () => false,
  'window:isFullScreen': () => false,
};

/** These read a file of this computer: from the network they may name only what was uploaded. */
const FILE_CHANNELS = ['kb:uploadDocument', 'review:readMaterial'];

export function networkChannels(handlers: HandlerTable): HandlerTable {
  const channels: HandlerTable = { ...handlers, ...WEB_CHANNEL_STUBS };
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
