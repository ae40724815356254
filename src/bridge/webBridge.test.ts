import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';

/** The browser's socket, reduced to what the page uses; the test plays the host. */
class FakeSocket {
  static opened: FakeSocket[] = [];
  onopen = () => {};
  onclose: (() => void) | null = null;
  onmessage: ((message: { data: string }) => void) | null = null;
  sent: string[] = [];
  closed = false;
  constructor(readonly url: string) {
    FakeSocket.opened.push(this);
  }
  send(text: string) {
    this.sent.push(text);
  }
  close() {
    this.closed = true;
  }
  say(message: unknown) {
    this.onmessage?.({ data: message === '' ? '' : JSON.stringify(message) });
  }
}

class FakeEventSource {
  static opened: FakeEventSource[] = [];
  onmessage: (message: { data: string }) => void = () => {};
  onopen = () => {};
  onerror = () => {};
  closed = false;
  constructor(readonly url: string) {
    FakeEventSource.opened.push(this);
  }
  close() {
    this.closed = true;
  }
}

/** What a page does for as long as it lives, in a test must end with it. */
const lasting = [document, window].map((target) => ({
  target,
  added: vi.spyOn(target, 'addEventListener'),
}));
const fetched = vi.fn<typeof fetch>();
let bridge: typeof import('./webBridge.ts');

beforeEach(async () => {
  FakeSocket.opened = [];
  FakeEventSource.opened = [];
  fetched.mockReset();
  vi.useFakeTimers();
  vi.stubGlobal('WebSocket', FakeSocket);
  vi.stubGlobal('EventSource', FakeEventSource);
  vi.stubGlobal('fetch', fetched);
  vi.stubGlobal('desktopAPI', undefined);
  vi.stubGlobal('__QUORVANTILE_WEB__', undefined);
  vi.resetModules();
  bridge = await import('./webBridge.ts');
});

afterEach(() => {
  for (const { target, added } of lasting) {
    for (const [type, listener] of added.mock.calls) target.removeEventListener(type, listener);
    added.mockClear();
  }
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/** Lets everything run that waits for nothing but its turn. */
const settle = () => vi.advanceTimersByTimeAsync(0);
const lastSocket = () => FakeSocket.opened.at(-1)!;
const calls = (socket = lastSocket()) => socket.sent.filter(Boolean).map((text) => JSON.parse(text));

it('leaves the desktop window alone', () => {
  const api = {} as typeof desktopAPI;
  vi.stubGlobal('desktopAPI', api);
  bridge.installWebBridge();
  expect(desktopAPI).toBe(api);
  expect(bridge.isWebMode()).toBe(false);
});

describe('the connection', () => {
  const resumed = vi.fn();

  beforeEach(async () => {
    resumed.mockReset();
    window.addEventListener(bridge.EVENTS_RESUMED, resumed);
    bridge.installWebBridge();
  });
  afterEach(() => window.removeEventListener(bridge.EVENTS_RESUMED, resumed));

  const open = async () => {
    lastSocket().onopen();
    await settle();
  };

  it('carries calls from the first moment on, in order, with bytes in them', async () => {
    const bytes = new Uint8Array(Uint8Array.of(9, 0, 1, 2, 9).buffer, 1, 3);
    const pasted = desktopAPI.images.savePasted(bytes, 'image/png');
    const listed = desktopAPI.db.listMindmaps();
    await open();
    expect(lastSocket().url).toBe('ws://localhost:3000/api/socket');
    const [first, second] = calls();
    expect(first).toMatchObject({
      channel: 'image:savePasted',
      args: [{ __binary: 'base64', data: 'AAEC' }, 'image/png'],
    });
    lastSocket().say({ id: second.id, error: '读不出来' });
    await expect(listed).rejects.toThrow(new Error('读不出来'));
    fetched.mockResolvedValue(new Response('{"fileName":"a.png"}'));
    lastSocket().say({ id: first.id, resultAt: '/api/answers/1' });
    expect(await pasted).toEqual({ fileName: 'a.png' });
    expect(String(fetched.mock.calls[0]![0])).toBe('http://localhost:3000/api/answers/1');
  });

  it('answers the first calls with what has come beside the page, each once and only for a moment', async () => {
    const { fetchFirstAnswers } = await import('./firstAnswers.ts');
    const first = ['theme', 'learning_language'].map((name) => [
      `["settings:getSetting","${name}"]`,
      { id: 0, result: name },
    ]);
    fetched.mockResolvedValue(new Response(JSON.stringify(first)));
    fetchFirstAnswers();
    expect(await desktopAPI.settings.getSetting('theme')).toBe('theme');
    await open();
    void desktopAPI.settings.getSetting('theme');
    await vi.advanceTimersByTimeAsync(3000);
    void desktopAPI.settings.getSetting('learning_language');
    await settle();
    expect(calls().map(({ args }) => args)).toEqual([['theme'], ['learning_language']]);
  });

  it('brings every event once to each listener, and one that fails stops no other', async () => {
    const complaint = vi.spyOn(console, 'error').mockImplementation(() => {});
    const listener = vi.fn();
    desktopAPI.onMindmapNodesChanged(() => {
      throw new Error('broken');
    });
    const unsubscribe = desktopAPI.onMindmapNodesChanged(listener);
    desktopAPI.onMindmapNodesChanged(listener);
    desktopAPI.onFullScreenChanged(listener);
    await open();
    lastSocket().say({ channel: 'mindmap:nodes-changed', payload: { mindmap_id: 1 } });
    lastSocket().say({ channel: 'window:full-screen-changed', payload: true });
    expect(listener.mock.calls).toEqual([[{ mindmap_id: 1 }]]);
    expect(complaint).toHaveBeenCalledOnce();
    unsubscribe();
    lastSocket().say({ channel: 'mindmap:nodes-changed', payload: { mindmap_id: 2 } });
    expect(listener).toHaveBeenCalledOnce();
  });

  it('fails what was under way when it breaks, comes back by itself and sends nothing again', async () => {
    await open();
    const underWay = desktopAPI.db.listMindmaps();
    await settle();
    expect(calls()).toHaveLength(1);
    lastSocket().onclose!();
    await expect(underWay).rejects.toThrow('连接断了');
    await vi.advanceTimersByTimeAsync(2000);
    expect(FakeSocket.opened).toHaveLength(2);
    await open();
    // Stores of the page may ask anew for what they have missed.
    expect(calls()).not.toContainEqual(expect.objectContaining({ channel: 'db:listMindmaps' }));
    expect(resumed).toHaveBeenCalledOnce();
  });

  it('tries again at once for a new call, and says when the host is away', async () => {
    await open();
    lastSocket().onclose!();
    const call = desktopAPI.db.listMindmaps();
    const failed = expect(call).rejects.toThrow('连不上 Quorvantile');
    await settle();
    expect(FakeSocket.opened).toHaveLength(2);
    lastSocket().onclose!();
    await failed;
    expect(FakeEventSource.opened).toEqual([]);
  });

  it('opens no socket until somebody answers, since Firefox makes the next ones wait for each that fails', async () => {
    await open();
    fetched.mockRejectedValue(new TypeError('Failed to fetch'));
    lastSocket().onclose!();
    await vi.advanceTimersByTimeAsync(60_000);
    expect(FakeSocket.opened).toHaveLength(1);
    expect(fetched.mock.calls.length).toBeLessThanOrEqual(30);
    fetched.mockResolvedValue(new Response());
    await vi.advanceTimersByTimeAsync(2000);
    expect(FakeSocket.opened).toHaveLength(2);
  });

  it('gives up a dead connection after a sleep, and keeps one that answers', async () => {
    await open();
    const first = lastSocket();
    document.dispatchEvent(new Event('visibilitychange'));
    await settle();
    expect(first.sent).toEqual(['']);
    first.say('');
    await vi.advanceTimersByTimeAsync(20_000);
    expect(first.closed).toBe(false);

    const underWay = desktopAPI.db.listMindmaps();
    const failed = expect(underWay).rejects.toThrow('连接断了');
    document.dispatchEvent(new Event('visibilitychange'));
    await vi.advanceTimersByTimeAsync(10_000);
    await failed;
    expect(first.closed).toBe(true);
  });

  it('lets long calls go up as a file, and later ones wait for their turn', async () => {
    await open();
    let upload = (_answer: Response) => {};
    fetched.mockReturnValue(new Promise((resolve) => (upload = resolve)));
    desktopAPI.settings.setSetting('theme', 'a'.repeat(1_000_000));
    desktopAPI.settings.getSetting('theme');
    await settle();
    expect([fetched.mock.calls[0]![0], calls()]).toEqual(['/api/files', []]);
    upload(new Response('{"filepath":"/data/call.json"}'));
    await settle();
    expect(calls()).toMatchObject([
      { channel: 'web:uploadedCall', args: ['/data/call.json'] },
      { channel: 'settings:getSetting', args: ['theme'] },
    ]);
  });

  it('becomes single requests in a browser that refuses the socket', async () => {
    const listener = vi.fn();
    desktopAPI.onReviewChanged(listener);
    const listed = desktopAPI.db.listMindmaps();
    lastSocket().onclose!();
    await settle();
    const [stream] = FakeEventSource.opened;
    fetched.mockResolvedValueOnce(new Response('{"ok":true,"result":[]}'));
    stream!.onopen();
    expect(await listed).toEqual([]);
    expect(JSON.parse(fetched.mock.calls[0]![1]?.body as string)).toMatchObject({
      channel: 'db:listMindmaps',
      args: [],
    });
    stream!.onmessage({ data: '{"channel":"review:changed","payload":{"card_id":1,"rating":3}}' });
    expect(listener).toHaveBeenCalledWith({ card_id: 1, rating: 3 });
    for (const [body, status, message] of [
      ['{"ok":false,"error":"未知通道: x"}', 404, '未知通道: x'],
      ['<html>', 502, '请求失败（HTTP 502）'],
    ] as const) {
      fetched.mockResolvedValueOnce(new Response(body, { status }));
      await expect(desktopAPI.db.listMindmaps()).rejects.toThrow(new Error(message));
    }
  });

  it('gives up a stream over which the host is silent, after a sleep soon', async () => {
    const openStream = async () => {
      lastSocket().onclose!();
      await settle();
      FakeEventSource.opened.at(-1)!.onopen();
      await settle();
      return FakeEventSource.opened.at(-1)!;
    };
    const first = await openStream();
    for (let sign = 0; sign < 3; sign++) {
      await vi.advanceTimersByTimeAsync(30_000);
      first.onmessage({ data: '' });
    }
    document.dispatchEvent(new Event('visibilitychange'));
    await vi.advanceTimersByTimeAsync(30_000);
    expect(first.closed).toBe(false);
    await vi.advanceTimersByTimeAsync(5000);
    expect(first.closed).toBe(true);

    const second = await openStream();
    expect(resumed).toHaveBeenCalledOnce();
    // No timer runs while the device sleeps.
    vi.setSystemTime(Date.now() + 600_000);
    document.dispatchEvent(new Event('visibilitychange'));
    await vi.advanceTimersByTimeAsync(10_000);
    expect(second.closed).toBe(true);
  });

  it('has nothing to do with the window', async () => {
    await open();
    expect(await desktopAPI.window.isMaximized()).toBe(false);
    expect(await desktopAPI.window.close()).toBeUndefined();
    expect(lastSocket().sent).toEqual([]);
  });
});

describe('the file picker', () => {
  const open = async () => {
    const { pickAndUploadFiles } = await import('./filePicker.ts');
    const picked = pickAndUploadFiles();
    return { picked, input: document.querySelector<HTMLInputElement>('input[type=file]')! };
  };

  const stored = { filepath: '/data/1', filename: '书 1.pdf', file_type: 'pdf', file_size: 4 };
  const choose = async (...names: string[]) => {
    const { picked, input } = await open();
    Object.defineProperty(input, 'files', { value: names.map((name) => new File(['text'], name)) });
    input.dispatchEvent(new Event('change'));
    return picked;
  };

  it('uploads the chosen files', async () => {
    fetched.mockResolvedValueOnce(new Response(JSON.stringify(stored)));
    expect(await choose('书 1.pdf')).toEqual([stored]);
    expect(fetched.mock.calls[0]![1]?.headers).toEqual({ 'x-file-name': '%E4%B9%A6%201.pdf' });
    expect(document.querySelector('input')).toBeNull();
  });

  it('says which file has not arrived', async () => {
    fetched
      .mockResolvedValueOnce(new Response(JSON.stringify(stored)))
      .mockResolvedValueOnce(new Response('{"ok":false,"error":"请求体过大"}', { status: 400 }));
    await expect(choose('书 1.pdf', '大书.pdf')).rejects.toThrow('「大书.pdf」没传上来（请求体过大）');
    fetched.mockRejectedValueOnce(new TypeError('Failed to fetch'));
    await expect(choose('书 1.pdf')).rejects.toThrow('「书 1.pdf」没传上来（连接断了）');
  });

  it.each([
    ['says so', (input: HTMLInputElement) => input.dispatchEvent(new Event('cancel'))],
    ['only gives the page back', () => window.dispatchEvent(new Event('focus'))],
  ])('gives null when nothing was chosen and the browser %s', async (_, close) => {
    const { picked, input } = await open();
    close(input);
    await vi.advanceTimersByTimeAsync(20_000);
    expect(await picked).toBeNull();
    expect(document.querySelector('input')).toBeNull();
  });
});

it('gives pasted images the addresses that a browser can load', () => {
  expect(bridge.appImageUrlToWeb('app-image://local/a b.png#640x480')).toBe('/images/a%20b.png#640x480');
  expect(bridge.appImageUrlToWeb('https://a.test/b.png#1x1')).toBe('https://a.test/b.png#1x1');
  expect(bridge.appImageUrlToWeb('')).toBe('');
  expect(
    bridge.rewriteAppImageUrls('![图](app-image://local/a.png#2x3) <img src="app-image://local/图.png">'),
  ).toBe('![图](/images/a.png#2x3) <img src="/images/%E5%9B%BE.png">');
});
