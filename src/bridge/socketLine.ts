/** The usual way of a browser page to the host: one socket for its calls, their answers and the host's events. */
import { type OpenLine, PATIENCE_MS } from './line.ts';

/** A device that slept or changed its network may hold a dead connection without knowing it, so the host is asked. */
const CHECK_EVERY_MS = 25_000;

export const openSocketLine: OpenLine = (hear, onEnd) =>
  new Promise((resolve, reject) => {
    const socket = new WebSocket(`${location.origin.replace(/^http/, 'ws')}/api/socket`);
    let end = () => reject(new Error('The socket could not be opened'));
    let checks: ReturnType<typeof setInterval> | undefined;
    let patience: ReturnType<typeof setTimeout> | undefined;

    const close = () => {
      clearInterval(checks);
      clearTimeout(patience);
      // Closing a dead connection takes long, and what still comes from it is too late.
      socket.onclose = socket.onmessage = null;
      socket.close();
      end();
    };
    const awaitSign = () => {
      patience ??= setTimeout(close, PATIENCE_MS);
    };
    const noteSign = () => {
      clearTimeout(patience);
      patience = undefined;
    };
    const check = () => {
      // The host sends an empty text back.
      socket.send('');
      awaitSign();
    };

    awaitSign();
    socket.onopen = () => {
      noteSign();
      end = onEnd;
      checks = setInterval(check, CHECK_EVERY_MS);
      resolve({ send: (text) => socket.send(text), check });
    };
    socket.onmessage = ({ data }) => {
      noteSign();
      if (data) hear(JSON.parse(data));
    };
    socket.onclose = close;
  });
