import { spawnSync } from 'node:child_process';
import { chmodSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { type RunningHost, startHost } from './host.ts';

let dataFolder: string;
let host: RunningHost;

beforeAll(async () => {
  dataFolder = mkdtempSync(join(tmpdir(), 'quorvantile-start-'));
  chmodSync(dataFolder, 0o755);
  host = await startHost({ dataFolder });
});
afterAll(async () => {
  await host.stop();
  rmSync(dataFolder, { recursive: true });
});

function readRows(): Record<string, unknown[]> {
  const database = new Database(join(dataFolder, 'quorvantile.db'), { readonly: true });
  const names = database
    .prepare("SELECT name FROM sqlite_master WHERE type = 'table'")
    .pluck()
    .all() as string[];
  const rows = Object.fromEntries(
    names.map((name) => [name, database.prepare(`SELECT * FROM "${name}"`).all()]),
  );
  database.close();
  return rows;
}

function post(body: unknown, method = 'POST'): Promise<Response> {
  return fetch(`${host.url}/api/invoke`, { method, body: JSON.stringify(body) });
}

it('prepares a new data folder once, for its owner alone', async () => {
  if (process.platform !== 'win32') expect(statSync(dataFolder).mode & 0o777).toBe(0o700);
  const rows = readRows();
  const own = Object.keys(rows).filter((name) => !/^(sqlite_|chunk_fts)/.test(name));
  expect(own).toHaveLength(36);
  expect(rows).toHaveProperty('chunk_fts');
  expect(rows.app_settings).toContainEqual(
    expect.objectContaining({ key: 'flashcards_collected_backfilled_v2', value: '1' }),
  );
  expect((await host.invoke('agent:list')).map((agent: { voice: string }) => agent.voice)).toEqual(
    Array(8).fill(''),
  );
});

it('answers a page of the network as the desktop window, except for what concerns the desktop', async () => {
  const unknown = await post({ channel: 'constructor' });
  expect([unknown.status, await unknown.json()]).toEqual([
    404,
    { ok: false, error: '未知通道: constructor' },
  ]);
  expect((await post({})).status).toBe(400);
  expect((await post({}, 'PUT')).status).toBe(405);
  expect(await host.invoke('window:close')).toBeNull();

  const map = await host.invoke('db:createMindmap', { title: '光' });
  const node = await host.invoke('db:createNode', {
    mindmap_id: map.id,
    title: '折射',
    description: '# 标题\n\n正文 $x^2$',
  });
  expect(node.description).toBe(
    '{"__deck":1,"slides":[{"title":"标题","body":"# 标题\\n\\n正文 x²","narration":"标题 正文 x²","steps":[{"say":"标题 正文 x²","light":[]}]}]}',
  );
});

it('shows a pasted picture under the address it gives', async () => {
  const png = Buffer.alloc(33);
  png.write('\x89PNG\r\n\x1a\n', 'latin1');
  png.writeUInt32BE(13, 8);
  png.write('IHDR', 12);
  png.writeUInt32BE(640, 16);
  png.writeUInt32BE(480, 20);
  const bytes = { __binary: 'base64', data: png.toString('base64') };

  const { url } = await host.invoke('image:savePasted', bytes, 'IMAGE/PNG');
  expect(url).toMatch(/^app-image:\/\/local\/[0-9a-f-]{36}\.png#640x480$/);
  const picture = await fetch(`${host.url}/images/${url.slice(18, 58)}`);
  expect(Buffer.from(await picture.arrayBuffer()).equals(png)).toBe(true);
});

it('keeps the key of a provider out of every file and every answer', async () => {
  const input = { display_name: 'A', provider_type: 'custom', api_key: 'sk-test-1', model_id: 'm' };
  const saved = await host.invoke('settings:saveProvider', input);
  const listed = await host.invoke('settings:getProviders');
  expect(JSON.stringify([saved, listed])).not.toContain('sk-test-1');

  const files = (readdirSync(dataFolder, { recursive: true }) as string[])
    .map((name) => join(dataFolder, name))
    .filter((path) => statSync(path).isFile());
  expect(files.length).toBeGreaterThan(3);
  expect(files.filter((path) => readFileSync(path).includes('sk-test-1'))).toEqual([]);
});

it('says in one sentence that it can not save anything', () => {
  const file = join(dataFolder, 'quorvantile.db');
  const env = { ...process.env, QUORVANTILE_DATA: join(file, 'data'), QUORVANTILE_HEADLESS: '1' };
  const { status, stderr } = spawnSync(process.execPath, ['dist/host/main.js'], { env, encoding: 'utf8' });
  expect([status, stderr]).toEqual([1, expect.stringMatching(/^Quorvantile can't write to .*\n$/)]);
});

it('goes on quietly when the terminal that it was started from is gone', async () => {
  host.closeConsole();
  for (const _ of [1, 2]) await expect(host.invoke('db:addChild', 0, { title: '光' })).rejects.toThrow();
  expect(readFileSync(join(dataFolder, 'logs/main.log'), 'utf8')).not.toContain('EPIPE');
});

it('refuses a second host on the same folder, ends cleanly, and finds everything as it was', async () => {
  await expect(startHost({ dataFolder })).rejects.toThrow(`already running: ${host.url}`);
  // Windows ends a process without asking it.
  expect(await host.stop()).toBe(process.platform === 'win32' ? null : 0);
  const before = readRows();

  host = await startHost({ dataFolder });
  expect(readRows()).toEqual(before);
});

it('goes on after a crash: interrupted work counts as failed, and chats without a word are gone', async () => {
  const task = "INSERT INTO tasks (task_type, status, created_at, updated_at) VALUES ('expand', ?, 1, 1)";
  const database = new Database(join(dataFolder, 'quorvantile.db'));
  for (const status of ['running', 'pending']) database.prepare(task).run(status);
  const chat = 'INSERT INTO casual_sessions (mindmap_id, title, created_at, updated_at) VALUES (1, ?, 1, 1)';
  for (const title of ['', '期末']) database.prepare(chat).run(title);
  database.close();
  process.kill(host.pid, 'SIGKILL');

  host = await startHost({ dataFolder });
  const failed = { status: 'failed', error_message: '应用中断，任务未完成' };
  expect(readRows().tasks).toMatchObject([failed, failed]);
  expect(readRows().casual_sessions).toMatchObject([{ title: '期末' }]);
});
