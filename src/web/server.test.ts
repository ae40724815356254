import { once } from 'node:events';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import {
  request as httpRequest,
  type IncomingMessage,
  type OutgoingHttpHeaders,
  type RequestOptions,
} from 'node:http';
import { connect as connectHttp2 } from 'node:http2';
import { request as httpsRequest } from 'node:https';
import { connect, createServer } from 'node:net';
import { hostname, tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { gunzipSync } from 'node:zlib';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { WebSocket } from 'ws';
import { broadcast, eventClients } from '../base/events.ts';
import { freePort } from '../base/freePort.fixture.ts';
import { setUserDataFolder } from '../base/paths.ts';
import { getDatabase, useDatabaseFolder } from '../db/index.ts';
import { listDocumentPaths } from '../db/knowledge/documents.ts';
import { SIGN_EVERY_MS } from '../shared/api/messages.ts';
import { eventually } from '../shared/eventually.fixture.ts';
import { setLogSink } from '../shared/log.ts';
import { getWebAccessInfo } from './addresses.ts';
import { startWebServer, stopWebServer } from './server.ts';

vi.mock('./discovery.ts', () => ({ startDiscovery: () => {}, stopDiscovery: () => {} }));

const folder = mkdtempSync(join(tmpdir(), 'quorvantile-web-'));
const uploads = join(folder, 'web-uploads');
const pageDir = join(folder, 'page');
const logged: string[] = [];
const seen: unknown[][] = [];
const waiting: ((answer: string) => void)[] = [];
let port = 0;

const handlers = {
  'test:echo': (...args: unknown[]) => {
    seen.push(args);
    return args;
  },
  'test:nothing': () => {},
  'test:failure': async () => {
    throw new Error('没有成功');
  },
  'test:wait': () => new Promise((resolve) => waiting.push(resolve)),
  'window:isFullScreen': () => true,
  'settings:getSetting': (name: string) => (name === 'open_workspaces' ? { ids: [4, 7], activeId: 7 } : null),
  'db:getMindmap': (id: number) => ({ id }),
  'db:openMindmap': () => '大'.repeat(100_001),
  'review:readMaterial': ({ filepath }: { filepath: string }) => readFileSync(filepath, 'utf8'),
};

beforeAll(() => {
  setUserDataFolder(folder);
  useDatabaseFolder(folder);
  setLogSink((_level, message, details) => logged.push([message, ...details].join(' ')));
  write('page/index.html', '<title>page</title>');
  write('page/assets/app.js', 'run()');
  write('page/assets/app-B_x9-2Lq.js', 'named by its content');
  write('secret.txt', 'secret');
});

afterAll(() => {
  useDatabaseFolder(folder);
  rmSync(folder, { recursive: true, force: true });
});

beforeEach(async () => {
  port = await freePort();
  process.env.QUORVANTILE_WEB_PORT = String(port);
  await start();
});

afterEach(() => {
  stopWebServer();
  logged.length = 0;
  seen.length = 0;
});

function write(name: string, content: string | Uint8Array): string {
  const path = join(folder, name);
  mkdirSync(join(path, '..'), { recursive: true });
  writeFileSync(path, content);
  return path;
}

const options = { handlers, rendererDir: pageDir, isPackaged: true, resourcesDir: folder };

async function start(): Promise<void> {
  startWebServer(options);
  await logs(`[Web] HTTP server listening on port ${port}`);
}

async function logs(text: string): Promise<void> {
  await eventually(() => expect(logged.join()).toContain(text));
}

/** A request as it is: `fetch` would tidy up paths and refuse some headers. */
async function send(
  method: string,
  path: string,
  { body, ...options }: RequestOptions & { body?: string | Uint8Array } = {},
) {
  const request = httpRequest({ host: '127.0.0.1', port, method, path, agent: false, ...options });
  request.end(body);
  const [response] = (await once(request, 'response')) as [IncomingMessage];
  const chunks: Buffer[] = [];
  for await (const chunk of response) chunks.push(chunk);
  const content = Buffer.concat(chunks);
  const text = content.toString('utf8');
  const { statusCode: status, headers } = response;
  return { status, headers, body: content, text, json: () => JSON.parse(text) };
}

async function invoke(channel: unknown, args?: unknown) {
  const { status, json } = await send('POST', '/api/invoke', { body: JSON.stringify({ channel, args }) });
  return { status, ...json() };
}

/** Asks for a page's socket as a browser does, and returns the status of the answer. */
function openSocket(headers: OutgoingHttpHeaders, address = `ws://127.0.0.1:${port}`): Promise<unknown> {
  const socket = new WebSocket(`${address}/api/socket`, { headers, rejectUnauthorized: false });
  return new Promise((resolve) => {
    socket.on('unexpected-response', (_, { statusCode }) => resolve(statusCode));
    socket.on('open', () => resolve(101));
    socket.on('error', resolve);
  }).finally(() => socket.terminate());
}

describe('calls', () => {
  it.each([
    ['test:echo', [1, 'a'], 200, { ok: true, result: [1, 'a'] }],
    ['test:echo', 'no list', 200, { ok: true, result: [] }],
    ['test:nothing', [], 200, { ok: true, result: null }],
    ['test:failure', [], 200, { ok: false, error: '没有成功' }],
    ['window:isFullScreen', [], 200, { ok: true, result: false }],
    ['window:close', [], 200, { ok: true, result: null }],
    ['constructor', [], 404, { ok: false, error: '未知通道: constructor' }],
    ['test:unknown', [], 404, { ok: false, error: '未知通道: test:unknown' }],
    ['', [], 400, { ok: false, error: '缺少 channel 参数' }],
    [undefined, undefined, 400, { ok: false, error: '缺少 channel 参数' }],
  ])('answers %s %j', async (channel, args, status, answer) => {
    expect(await invoke(channel, args)).toEqual({ status, ...answer });
  });

  it('hands packed bytes over as bytes', async () => {
    await invoke('test:echo', [
      { __binary: 'base64', data: 'AAEC' },
      { __binary: 'base64', data: 5 },
    ]);
    expect(seen).toEqual([[Uint8Array.of(0, 1, 2), { __binary: 'base64', data: 5 }]]);
  });

  it('answers a body that is no JSON with a failure, and closes the connection on one that is too large', async () => {
    expect((await send('POST', '/api/invoke', { body: '{' })).json()).toMatchObject({ ok: false });
    const large = send('POST', '/api/invoke', { body: new Uint8Array(48 * 1024 * 1024) });
    await expect(large).rejects.toThrow();
    expect(logged).toContain('[Web] invoke failed: 请求体过大');
  });

  it('refuses at once what would stop the host: millions of values', async () => {
    const objects = (length: number) => `{"channel":"test:nothing","args":[[${Array(length).fill('{}')}]]}`;
    const sendObjects = async (length: number) =>
      (await send('POST', '/api/invoke', { body: objects(length) })).json();
    expect(await sendObjects(300_000)).toEqual({ ok: true, result: null });
    expect(await sendObjects(10_000_000)).toEqual({ ok: false, error: '请求里的内容太多' });
    const text = JSON.stringify({ channel: 'test:echo', args: ['\\",[{'.repeat(1_000_000)] });
    expect((await send('POST', '/api/invoke', { body: text })).json()).toMatchObject({ ok: true });
  });

  it.each([
    ['evil.example', 403],
    ['evil.example.', 403],
    ['local.evil.example:8321', 403],
    ['192.168.1.5.evil.example', 403],
    ['192.168.1.5:8321', 200],
    ['[fe80::1]:8321', 200],
    ['PC', 200],
    ['pc.local', 200],
    ['pc.home.arpa:80', 200],
    [hostname(), 200],
  ])('answers a page that knows this computer as %s with %i', async (host, status) => {
    const { text, ...answer } = await send('GET', '/', { headers: { host } });
    expect(answer.status).toBe(status);
    if (status === 403) expect(text).toContain(`请改用 http://127.0.0.1:${port}`);
    expect(await openSocket({ host })).toBe(status === 403 ? 403 : 101);
  });

  it('refuses pages of other sites before anything is read', async () => {
    const from = (origin: string, host = `127.0.0.1:${port}`) => ({ headers: { origin, host } });
    for (const origin of ['http://evil.example', 'null', 'http://127.0.0.1:1', 'http://127.0.0.1']) {
      for (const [method, path] of [
        ['POST', '/api/invoke'],
        ['POST', '/api/files'],
        ['GET', '/api/events'],
      ] as const) {
        const answer = await send(method, path, from(origin));
        expect([answer.status, answer.text]).toEqual([403, '{"ok":false,"error":"Forbidden"}']);
      }
      expect(await openSocket({ origin })).toBe(403);
    }
    expect(await openSocket({ origin: `http://127.0.0.1:${port}` })).toBe(101);
    const body = JSON.stringify({ channel: 'test:nothing' });
    expect((await send('POST', '/api/invoke', { body, ...from(`http://127.0.0.1:${port}`) })).status).toBe(
      200,
    );
    expect(
      (await send('POST', '/api/invoke', { body, ...from('https://PC.local', 'pc.local:443') })).status,
    ).toBe(200);
  });

  it('answers at once what a page asks for first, with the page itself', async () => {
    const { headers } = await send('GET', '/');
    expect(headers.link).toBe('</api/first>; rel=preload; as=fetch; crossorigin=anonymous');
    const first = await send('GET', '/api/first');
    expect(first.headers['cache-control']).toBe('no-store');
    expect(first.json()).toEqual([
      ['["settings:getSetting","theme"]', { id: 0, result: null }],
      ['["settings:getSetting","firstTimeComplete"]', { id: 0, result: null }],
      ['["settings:getSetting","ai_service_mode"]', { id: 0, result: null }],
      ['["settings:getSetting","open_workspaces"]', { id: 0, result: { ids: [4, 7], activeId: 7 } }],
      ['["db:getMindmap",4]', { id: 0, result: { id: 4 } }],
      ['["db:getMindmap",7]', { id: 0, result: { id: 7 } }],
      ['["db:openMindmap",7]', { id: 0, resultAt: expect.stringMatching(/^\/api\/answers\//) }],
    ]);
  });

  it('answers methods and preflights by route', async () => {
    const preflight = await send('OPTIONS', '/api/anything');
    expect(preflight.status).toBe(204);
    expect(preflight.headers).toMatchObject({
      'access-control-allow-origin': '*',
      'access-control-allow-methods': 'GET, POST, OPTIONS',
      'access-control-allow-headers': 'Content-Type, x-file-name',
      'access-control-max-age': '86400',
    });
    expect((await send('PUT', '/api/invoke')).json()).toEqual({ ok: false, error: 'Method not allowed' });
    expect((await send('POST', '/elsewhere')).status).toBe(405);
    expect((await send('GET', '/api/invoke')).text).toBe('<title>page</title>');
  });
});

describe('HTTPS', () => {
  it('gives the same answers', async () => {
    await logs(`[Web] HTTPS server listening on port ${port + 1}`);
    const request = httpsRequest({
      port: port + 1,
      path: '/',
      rejectUnauthorized: false,
      agent: false,
    }).end();
    const [response] = (await once(request, 'response')) as [IncomingMessage];
    expect(response.resume().statusCode).toBe(200);
    expect(await openSocket({}, `wss://127.0.0.1:${port + 1}`)).toBe(101);
  });

  it('lets no call wait for others on the same connection', async () => {
    await logs(`[Web] HTTPS server listening on port ${port + 1}`);
    const phone = connectHttp2(`https://127.0.0.1:${port + 1}`, { rejectUnauthorized: false });
    const post = async (path: string, body: string, headers: OutgoingHttpHeaders = {}) => {
      const call = phone.request({ ':method': 'POST', ':path': path, ...headers });
      call.end(body);
      return (await call.setEncoding('utf8').toArray()).join('');
    };
    const callPage = (channel: string, headers?: OutgoingHttpHeaders) =>
      post('/api/invoke', JSON.stringify({ channel }), headers);
    const slow = Array.from({ length: 12 }, () => callPage('test:wait'));
    expect(await callPage('test:nothing')).toBe('{"ok":true,"result":null}');
    for (const answer of waiting) answer('等到了');
    expect(new Set(await Promise.all(slow))).toEqual(new Set(['{"ok":true,"result":"等到了"}']));

    expect(await callPage('test:nothing', { ':authority': 'evil.example' })).toContain('请改用');
    expect(await callPage('test:nothing', { origin: 'https://evil.example' })).toContain('Forbidden');
    const book = { 'x-file-name': encodeURIComponent('书.txt') };
    expect(JSON.parse(await post('/api/files', 'text', book))).toMatchObject({ filename: '书.txt' });
    const closed = once(phone, 'close');
    stopWebServer();
    await closed;
  });

  it('is left out where its port can not exist', async () => {
    stopWebServer();
    port = 65535;
    process.env.QUORVANTILE_WEB_PORT = '65535';
    await start();
    await logs('[Web] HTTPS server error:');
    expect((await send('GET', '/')).status).toBe(200);
  });

  it('names a port that another program has, and offers no address there', async () => {
    stopWebServer();
    const other = createServer();
    await once(other.listen(port), 'listening');
    const refused: number[] = [];
    startWebServer({ ...options, onPortRefused: (taken) => refused.push(taken) });
    await eventually(() => expect(refused).toEqual([port]));
    await logs(`[Web] HTTPS server listening on port ${port + 1}`);
    expect(getWebAccessInfo()).toMatchObject({ enabled: false, urls: [] });
    other.close();
  });

  it('does not start any more once the server has stopped', async () => {
    stopWebServer();
    rmSync(join(folder, 'web-tls'), { recursive: true });
    logged.length = 0;
    await start();
    stopWebServer();
    await logs('[Web] 已生成自签 TLS 证书');
    await new Promise((resolve) => setTimeout(resolve, 20));
    expect(logged.join()).not.toContain('HTTPS server listening');
  });
});

describe('events', () => {
  it('reach a stream until it closes', async () => {
    const request = httpRequest({ port, path: '/api/events', agent: false }).end();
    const [response] = (await once(request, 'response')) as [IncomingMessage];
    expect(response.headers['content-type']).toBe('text/event-stream; charset=utf-8');
    let text = '';
    response.on('data', (chunk) => {
      text += chunk;
    });
    await eventually(() => expect(eventClients.size).toBe(1));
    broadcast('mindmap:nodes-changed', { mindmap_id: 3 });
    const event = 'data: {"channel":"mindmap:nodes-changed","payload":{"mindmap_id":3}}\n\n';
    await eventually(() => expect(text).toBe(`retry: 2000\n\n${event}`));
    response.destroy();
    await eventually(() => expect(eventClients.size).toBe(0));
  });

  it('come with a sign of life that a page can hear', async () => {
    vi.useFakeTimers({ toFake: ['setInterval'] });
    onTestFinished(() => void vi.useRealTimers());
    const request = httpRequest({ port, path: '/api/events', agent: false }).end();
    const [response] = (await once(request, 'response')) as [IncomingMessage];
    expect(String((await once(response, 'data'))[0])).toBe('retry: 2000\n\n');
    vi.advanceTimersByTime(SIGN_EVERY_MS);
    expect(String((await once(response, 'data'))[0])).toBe(': ping\ndata:\n\n');
    response.destroy();
  });

  it('do not keep the server open', async () => {
    const request = httpRequest({ port, path: '/api/events', agent: false }).end();
    const [response] = (await once(request, 'response')) as [IncomingMessage];
    const closed = new Promise((resolve) => response.on('error', resolve).resume());
    stopWebServer();
    await closed;
  });
});

describe('uploads', () => {
  const upload = (name: string | string[] | undefined, body: string | Uint8Array = 'text') =>
    send('POST', '/api/files', { body, headers: name === undefined ? {} : { 'x-file-name': name } });

  it.each([
    ['a%2F..%2F%E4%B8%AD%20b.PDF', '中 b.PDF', 'pdf'],
    [undefined, 'file', ''],
    ['%2F', 'file', ''],
    ['..', '..', ''],
    [['first.md', 'second.txt'], 'first.md', 'md'],
    [
      '%E4%B8%BA%E4%BB%80%E4%B9%88%3F%20a%5Cb%3A%22c%22.pdf',
      '为什么? a\\b:"c".pdf',
      'pdf',
      '为什么_ a_b__c_.pdf',
    ],
  ])(
    'stores %s under its base name, as every system can',
    async (sent, filename, type, stored = filename) => {
      const picked = (await upload(sent)).json();
      expect(picked).toEqual({ filepath: expect.any(String), filename, file_type: type, file_size: 4 });
      const name = picked.filepath.slice(uploads.length + 1);
      expect(name).toMatch(/^\d{13}-[0-9a-f]{8}-/);
      expect(name.slice(23)).toBe(stored);
      expect(readFileSync(picked.filepath, 'utf8')).toBe('text');
    },
  );

  it('stores a book whose title fills a whole file name', async () => {
    const filename = `${'书'.repeat(83)}.epub`;
    const picked = (await upload(encodeURIComponent(filename))).json();
    expect(picked).toMatchObject({ filename, file_type: 'epub' });
    expect(picked.filepath).toMatch(/书\.epub$/);
  });

  it('answers a failure with its reason and keeps nothing', async () => {
    const before = readdirSync(uploads);
    expect(await upload('%E4%')).toMatchObject({ status: 400, text: '{"ok":false,"error":"URI malformed"}' });
    const headers = { 'content-length': 512 * 1024 * 1024 + 1 };
    const request = httpRequest({ port, method: 'POST', path: '/api/files', headers, agent: false });
    request.on('error', () => {}).flushHeaders();
    const [response] = (await once(request, 'response')) as [IncomingMessage];
    expect(response.statusCode).toBe(400);
    request.destroy();

    const aborted = connect(port, '127.0.0.1');
    aborted.write('POST /api/files HTTP/1.1\r\nHost: x\r\nContent-Length: 100\r\n\r\nhalf');
    await eventually(() => expect(readdirSync(uploads)).toHaveLength(before.length + 1));
    aborted.destroy();
    await eventually(() => expect(readdirSync(uploads)).toEqual(before));
  });

  it('lets calls from the network read uploaded files only', async () => {
    const { filepath } = (await upload('notes.txt', 'notes')).json();
    const read = (path: unknown) => invoke('review:readMaterial', [{ filepath: path, file_type: 'txt' }]);
    expect(await read(filepath)).toMatchObject({ ok: true, result: 'notes' });
    for (const path of [join(folder, 'secret.txt'), `${uploads}/../secret.txt`, uploads, undefined]) {
      expect(await read(path)).toEqual({ status: 200, ok: false, error: '只能读取从网页上传的文件' });
    }
    expect(await invoke('review:readMaterial')).toMatchObject({
      ok: false,
      error: '只能读取从网页上传的文件',
    });
  });

  it('bring calls that are too long for a message, once', async () => {
    const call = JSON.stringify({ channel: 'test:echo', args: ['图'] });
    const { filepath } = (await upload('call.json', call)).json();
    const run = (path: string) => invoke('web:uploadedCall', [path]);
    expect(await run(filepath)).toMatchObject({ ok: true, result: ['图'] });
    expect(existsSync(filepath)).toBe(false);
    const endless = (await upload('call.json', call)).json().filepath;
    truncateSync(endless, 65 * 1024 * 1024);
    expect(await run(endless)).toMatchObject({ ok: false, error: '请求体过大' });
    expect(existsSync(endless)).toBe(false);
    const elsewhere = write('call.json', call);
    expect(await run(elsewhere)).toMatchObject({ ok: false, error: '只能读取从网页上传的文件' });
  });

  it('removes those of earlier days at the next start, but nothing unknown, and finds documents whose folder was moved', async () => {
    const stored: string[] = [];
    for (const name of ['old', 'document', 'moved', 'recent'])
      stored.push((await upload(name)).json().filepath);
    const [old, document, moved, recent] = stored as [string, string, string, string];
    const foreign = write('web-uploads/notes.pdf', 'notes');
    const now = Date.now() / 1000;
    const yesterday = now - 25 * 60 * 60;
    for (const path of [old, document, moved, foreign]) utimesSync(path, yesterday, yesterday);
    // The disk may go by another clock.
    utimesSync(recent, now, now);
    const insert = getDatabase().prepare(
      `INSERT INTO documents (kb_id, filename, file_type, content_hash, created_at, filepath)
       VALUES (1, 'd', 'pdf', ?, 0, ?)`,
    );
    insert.run('1', document);
    insert.run('2', `C:\\Users\\小明\\quorvantile\\web-uploads\\${basename(moved)}`);

    const restart = async () => {
      stopWebServer();
      logged.length = 0;
      await start();
    };
    getDatabase().exec('ALTER TABLE documents RENAME TO elsewhere');
    await restart();
    expect(existsSync(old)).toBe(true);
    expect(logged.join()).toContain('[Web] cleanStaleUploads failed:');

    getDatabase().exec('ALTER TABLE elsewhere RENAME TO documents');
    await restart();
    const kept = [old, document, moved, recent, foreign].map((path) => existsSync(path));
    expect(kept).toEqual([false, true, true, true, true]);
    expect(listDocumentPaths()).toEqual([document, moved]);
  });
});

describe('files', () => {
  const audio = `${'0a'.repeat(20)}.wav`;

  it('serves pictures, and nothing beside their folder', async () => {
    write('images/a b.png', 'picture');
    const answer = await send('GET', '/images/a%20b.png');
    expect(answer).toMatchObject({ status: 200, text: 'picture' });
    expect(answer.headers).toMatchObject({
      'content-type': 'image/png',
      'cache-control': 'public, max-age=86400',
    });
    expect(answer.headers).not.toHaveProperty('access-control-allow-origin');
    expect((await send('GET', '/images/..%2Fsecret.txt')).status).toBe(404);
    expect((await send('GET', '/images/%2E%2E%2F..')).status).toBe(403);
    expect((await send('GET', '/images/%E4%')).status).toBe(500);
  });

  it.each([
    [undefined, 200, undefined, '0123456789'],
    ['bytes=0-', 206, 'bytes 0-9/10', '0123456789'],
    ['bytes=2-4', 206, 'bytes 2-4/10', '234'],
    ['bytes=-3', 206, 'bytes 7-9/10', '789'],
    ['bytes=-', 200, undefined, '0123456789'],
    ['bytes=0-1,4-5', 200, undefined, '0123456789'],
    ['bytes=-11', 416, 'bytes */10', ''],
    ['bytes=5-10', 416, 'bytes */10', ''],
    ['bytes=5-4', 416, 'bytes */10', ''],
  ])(
    'serves narration and the sounds of the page for the range %s',
    async (range, status, contentRange, text) => {
      write(`tts-cache/${audio}`, '0123456789');
      write('page/sounds/cheer.wav', '0123456789');
      for (const path of [`/tts/${audio}`, '/sounds/cheer.wav']) {
        const answer = await send('GET', path, { headers: range === undefined ? {} : { range } });
        expect(answer).toMatchObject({ status, text });
        expect(answer.headers['content-range']).toBe(contentRange);
        const head = await send('HEAD', path, { headers: range === undefined ? {} : { range } });
        expect([head.status, head.text]).toEqual([status, '']);
        expect(head.headers['content-length']).toBe(answer.headers['content-length']);
      }
    },
  );

  it('serves narration by its exact name only', async () => {
    expect((await send('GET', `/tts/${audio.toUpperCase()}`)).status).toBe(403);
    expect((await send('GET', '/tts/..%2Fsecret.txt')).status).toBe(403);
    expect((await send('GET', `/tts/${'f'.repeat(40)}.wav`)).status).toBe(404);
  });

  it('offers the Android app when there is one', async () => {
    const path = '/apk/quorvantile-shell.apk';
    expect((await send('GET', path)).json()).toEqual({ ok: false, error: '这台机器上没有构建安卓外壳' });
    write('quorvantile-shell.apk', 'app');
    const answer = await send('GET', path);
    expect(answer.text).toBe('app');
    expect(answer.headers).toMatchObject({
      'content-type': 'application/vnd.android.package-archive',
      'content-disposition': 'attachment; filename="quorvantile-shell.apk"',
      'content-length': '3',
    });
  });

  it.each([
    ['/', '<title>page</title>', 'no-cache'],
    ['/assets/app.js?v=1', 'run()', 'public, max-age=3600'],
    ['/assets/app-B_x9-2Lq.js', 'named by its content', 'public, max-age=31536000, immutable'],
    ['/assets', '<title>page</title>', 'no-cache'],
    ['/no/such/page', '<title>page</title>', 'no-cache'],
    ['/..%2Fsecret.txt', '<title>page</title>', 'no-cache'],
    ['/../secret.txt', '<title>page</title>', 'no-cache'],
  ])('serves the page for %s', async (path, text, caching) => {
    const answer = await send('GET', path);
    expect(answer).toMatchObject({ status: 200, text });
    expect(answer.headers).toMatchObject({
      'cache-control': caching,
      'content-security-policy': "frame-ancestors 'none'",
    });
  });

  it('sends long texts packed to whoever takes them, and nothing that the browser has already', async () => {
    const script = '/* 很长 */'.repeat(1000);
    write('page/assets/long.js', script);
    const packed = await send('GET', '/assets/long.js', { headers: { 'accept-encoding': 'gzip, br' } });
    expect(packed.headers).toMatchObject({ 'content-encoding': 'gzip', vary: 'Accept-Encoding' });
    expect(gunzipSync(packed.body).toString()).toBe(script);
    const plain = await send('GET', '/assets/long.js');
    expect([plain.text, plain.headers['content-encoding']]).toEqual([script, undefined]);

    const known = () => send('GET', '/assets/long.js', { headers: { 'if-none-match': packed.headers.etag } });
    expect(await known()).toMatchObject({ status: 304, text: '' });
    write('page/assets/long.js', `${script}//`);
    expect((await known()).status).toBe(200);

    const body = JSON.stringify({ channel: 'test:echo', args: [script] });
    const answer = await send('POST', '/api/invoke', { body, headers: { 'accept-encoding': 'gzip' } });
    expect(JSON.parse(gunzipSync(answer.body).toString())).toEqual({ ok: true, result: [script] });
  });
});
