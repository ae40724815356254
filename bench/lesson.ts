/** A turn of a class on a map that has grown large, beside the same turn on one that has just begun. */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { startSpeechServices } from '../fakes/speech.ts';
import { setUserDataFolder } from '../src/base/paths.ts';
import { learningHandlers } from '../src/host/channels/learning.ts';
import { type Class, openClass } from '../src/lesson/class.fixture.ts';
import { saveTtsConfig } from '../src/speech/tts/config.ts';
import { insertMany } from './insertMany.ts';
import { show } from './measure.ts';

const CARDS = 2_000;
const DECK_KB = 10;
const TURNS = 9;

export async function benchLesson(): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'quorvantile-bench-'));
  setUserDataFolder(folder);
  const speech = await startSpeechServices();
  process.env.QUORVANTILE_DASHSCOPE_URL = speech.url;
  const lesson = await openClass();
  try {
    saveTtsConfig({ provider: 'dashscope', dashscope: { api_key: 'key' }, enabled: true });
    const bare = await fastestTurn(lesson);
    insertMany(
      CARDS,
      'nodes',
      'mindmap_id, parent_id, title, description, created_at, updated_at',
      `${lesson.session().mindmap_id}, ${lesson.rootId}, '点', ?, 1, 1`,
      JSON.stringify({ __deck: 1, slides: [{ body: 'x'.repeat(DECK_KB * 1024) }] }),
    );
    console.log('Class, beside the same turn on an empty map');
    show(`a turn on a map of ${CARDS} cards`, await fastestTurn(lesson), { bare, limit: 4 });
  } finally {
    await lesson.close();
    await speech.close();
    rmSync(folder, { recursive: true });
  }
}

async function fastestTurn(lesson: Class): Promise<number> {
  const { id: session_id } = lesson.session();
  let fastest = Number.POSITIVE_INFINITY;
  for (let turn = 0; turn < TURNS; turn++) {
    const start = performance.now();
    const words = { session_id, turn_id: `${start}`, answer: '继续', teach_mode: 'explain' as const };
    await learningHandlers['learning:sendMessage'](words);
    fastest = Math.min(fastest, performance.now() - start);
  }
  return fastest;
}
