/** The pipe between host and browser: JSON texts in both directions, each closed by a zero byte. */
import type { ChildProcess } from 'node:child_process';
import type { Readable, Writable } from 'node:stream';
import type { ConnectionTransport } from 'puppeteer-core';

export function browserPipe(program: ChildProcess): ConnectionTransport {
  const toBrowser = program.stdio[3] as Writable;
  const fromBrowser = program.stdio[4] as Readable;
  const pipe: ConnectionTransport = {
    send: (message) => toBrowser.write(`${message}\0`),
    close: () => {
      toBrowser.destroy();
      fromBrowser.destroy();
    },
  };

  let begun: Buffer[] = [];
  fromBrowser.on('data', (chunk: Buffer) => {
    let start = 0;
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      const message = Buffer.concat([...begun, chunk.subarray(start, end)]);
      begun = [];
      start = end + 1;
      pipe.onmessage?.(message.toString('utf8'));
    }
    begun.push(chunk.subarray(start));
  });
  fromBrowser.on('close', () => pipe.onclose?.());
  // What is written to a browser that has just ended is lost, and its end is told by the process.
  toBrowser.on('error', () => {});
  fromBrowser.on('error', () => {});
  return pipe;
}
