/** All maps in one JSON file for the user to keep, and back from such a file as new maps. */
import { createSignal } from 'solid-js';
import { base64ToBytes } from '../../../shared/api/binary.ts';
import { errorMessage } from '../../../shared/errorMessage.ts';
import { cutIntoParts } from '../../../shared/mapParts.ts';
import type { StoredPicture } from '../../../shared/records/system.ts';
import { NoBackup, readBackup, type SavedMap, writeBackup } from './backupFile.ts';
import { chooseFile, offerDownload, readText } from './files.ts';

const [running, setRunning] = createSignal(false);
/** Known here, as the work goes on when its screen is left: begun again, an import would bring every map in twice. */
export const isBackupRunning = running;

/** Where a text shows a pasted picture. */
const PICTURE = /(app-image:\/\/local\/)([\w.-]+)/g;

export async function exportBackup(): Promise<void> {
  setRunning(true);
  try {
    const exportedAt = Date.now();
    const shown = new Set<string>();
    const file = await writeBackup({ exportedAt, mindmaps: readMaps(shown), pictures: readPictures(shown) });
    const date = new Date(exportedAt).toISOString().slice(0, 10);
    offerDownload(`quorvantile-backup-${date}.json`, file);
  } catch (error) {
    console.error('Failed to export data:', error);
    alert(`导出失败: ${errorMessage(error)}`);
  }
  setRunning(false);
}

/** Notes which pictures the maps show. */
async function* readMaps(shown: Set<string>): AsyncGenerator<SavedMap> {
  for (const { id } of await desktopAPI.db.listMindmaps()) {
    const content = await desktopAPI.db.readMindmap(id);
    if (!content) continue;
    const { mindmap, nodes, edges } = content;
    for (const { content, description } of nodes) {
      for (const [, , name] of `${content} ${description}`.matchAll(PICTURE)) shown.add(name!);
    }
    yield { ...mindmap, nodes, edges };
  }
}

async function* readPictures(names: Iterable<string>): AsyncGenerator<StoredPicture> {
  for (const name of names) {
    const picture = await desktopAPI.images.read(name);
    if (picture) yield picture;
  }
}

export async function importBackup(): Promise<void> {
  const file = await chooseFile('.json');
  if (!file) return;
  setRunning(true);
  try {
    alert(`成功导入 ${await importFile(file)} 张思维导图`);
  } catch (error) {
    console.error('Failed to import data:', error);
    alert(error instanceof NoBackup ? error.message : `导入失败: ${errorMessage(error)}`);
  }
  setRunning(false);
}

/** Read to its end first, since nothing of half a file may come in; then its pictures, which follow the maps, get new names. */
async function importFile(file: File): Promise<number> {
  for await (const _ of readBackup(readText(file)));
  const newNames = new Map<string, string>();
  for await (const record of readBackup(readText(file))) {
    if (!('data' in record)) continue;
    const { fileName } = await desktopAPI.images.savePasted(base64ToBytes(record.data), record.type);
    newNames.set(record.name, fileName);
  }
  const renamed = (text = '') =>
    text.replace(PICTURE, (_, start, name) => start + (newNames.get(name) ?? name));

  let importId: string | null = null;
  for await (const record of readBackup(readText(file))) {
    if (!('nodes' in record)) continue;
    const nodes = record.nodes.map((node) => ({
      ...node,
      content: renamed(node.content),
      description: renamed(node.description!),
    }));
    for (const part of cutIntoParts({ ...record, nodes })) {
      importId = await desktopAPI.db.importPart(importId, part);
    }
  }
  return importId === null ? 0 : (await desktopAPI.db.finishImport(importId)).length;
}
