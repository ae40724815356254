/** Reads single files out of a zip archive, into memory only: a name inside it never becomes a path of this computer. */
import type { Readable } from 'node:stream';
import { type Entry, openPromise, type ZipFile } from 'yauzl';
import { UnreadableFile } from './document.ts';

/** A few kilobytes can hold gigabytes. More than this would not fit into one text anyway. */
const UNPACKED_MB = 512;

export interface Archive {
  has: (name: string) => boolean;
  read: (name: string) => Promise<Buffer>;
}

/** The archive is closed again when `use` has ended. */
export async function withArchive<Result>(
  path: string,
  use: (archive: Archive) => Promise<Result>,
): Promise<Result> {
  // Names stay bytes: the check that comes with their decoding would refuse the whole book for one strange name.
  const file = await openPromise(path, { autoClose: false, decodeStrings: false });
  try {
    return await use(await listEntries(file));
  } finally {
    file.close();
  }
}

async function listEntries(file: ZipFile): Promise<Archive> {
  const entries = new Map<string, Entry>();
  for await (const entry of file.eachEntry()) entries.set(String(entry.fileName), entry);
  let unpacked = 0;
  return {
    has: (name) => entries.has(name),
    read: async (name) => {
      const entry = entries.get(name);
      if (!entry) throw new Error(`${name} is missing`);
      // The reader stops with an error where an entry is longer than it says.
      unpacked += entry.uncompressedSize;
      if (unpacked > UNPACKED_MB * 1024 * 1024)
        throw new UnreadableFile(`这份文件解压后超过 ${UNPACKED_MB} MB，拆成几份再上传`);
      return collect(await file.openReadStreamPromise(entry));
    },
  };
}

async function collect(stream: Readable): Promise<Buffer> {
  const parts: Buffer[] = [];
  for await (const part of stream) parts.push(part);
  return Buffer.concat(parts);
}
