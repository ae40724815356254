import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';

/** The browser's event-stream client, reduced to what the page uses. */
class FakeEventSource {
  static opened: FakeEventSource[] = [];
  onmessage: (message: { data: string }) => void = () => {};
  onopen = () => {};
  onerror = () => {};
  constructor(readonly url: string) {
    FakeEventSource.opened.push(this);
  }
}

const fetched = vi.fn<typeof fetch>();
let bridge: typeof import('./webBridge.ts');

beforeEach(async () => {
  FakeEventSource.opened = [];
  fetched.mockReset();
  vi.stubGlobal('EventSource', FakeEventSource);
  vi.stubGlobal('fetch', fetched);
  vi.stubGlobal('desktopAPI', undefined);
  vi.stubGlobal('__QUORVANTILE_WEB__', undefined);
  vi.resetModules();
  bridge = await import('./webBridge.ts');
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

function answer(body: string, status = 200): void {
  fetched.mockImplementation(async () => new Response(body, { status }));
}

it('leaves the desktop window alone', () => {
  const api = {} as typeof desktopAPI;
  vi.stubGlobal('desktopAPI', api);
  bridge.installWebBridge();
  expect(desktopAPI).toBe(api);
  expect(bridge.isWebMode()).toBe(false);
});

describe('calls', () => {
  beforeEach(() => bridge.installWebBridge());

  it('travel over HTTP, with bytes in them', async () => {
    answer('{"ok":true,"result":{"fileName":"a.png"}}');
    const bytes = new Uint8Array(Uint8Array.of(9, 0, 1, 2, 9).buffer, 1, 3);
    expect(await desktopAPI.images.savePasted(bytes, 'image/png')).toEqual({ fileName: 'a.png' });
    const [url, options] = fetched.mock.calls[0]!;
    expect([url, options?.method]).toEqual(['/api/invoke', 'POST']);
    expect(JSON.parse(options?.body as string)).toEqual({
      channel: 'image:savePasted',
      args: [{ __binary: 'base64', data: 'AAEC' }, 'image/png'],
    });
  });

  it.each([
    ['{"ok":false,"error":"未知通道: x"}', 404, '未知通道: x'],
    ['{"ok":false,"error":""}', 200, '请求失败'],
    ['<html>', 502, '请求失败（HTTP 502）'],
  ])('fail on %s with a message', async (body, status, message) => {
    answer(body, status);
    await expect(desktopAPI.db.listMindmaps()).rejects.toThrow(new Error(message));
  });

  it('go up as a file when they are too long for a request', async () => {
    answer('{"ok":true,"result":null}');
    fetched.mockResolvedValueOnce(new Response('{"filepath":"/data/call.json"}'));
    await desktopAPI.settings.setSetting('map', 'a'.repeat(11_000_000));
    const [upload, call] = fetched.mock.calls;
    expect([upload![0], (upload![1]!.body as Blob).size > 11_000_000]).toEqual(['/api/files', true]);
    expect([call![0], call![1]?.body]).toEqual(['/api/invoke', '{"uploaded":"/data/call.json"}']);
  });

  it('for the window are answered on the spot', async () => {
    expect(await desktopAPI.window.isMaximized()).toBe(false);
    expect(await desktopAPI.window.close()).toBeUndefined();
    expect(fetched).not.toHaveBeenCalled();
  });
});

describe('events', () => {
  const push = (event: unknown) => FakeEventSource.opened[0]!.onmessage({ data: JSON.stringify(event) });

  beforeEach(() => bridge.installWebBridge());

  it('reach every listener of their channel once, over one connection', () => {
    const complaint = vi.spyOn(console, 'error').mockImplementation(() => {});
    const calls: unknown[] = [];
    const listener = (payload: unknown) => calls.push(payload);
    desktopAPI.onMindmapNodesChanged(() => {
      throw new Error('broken');
    });
    const unsubscribe = desktopAPI.onMindmapNodesChanged(listener);
    desktopAPI.onMindmapNodesChanged(listener);
    desktopAPI.onReviewChanged(() => calls.push('review'));
    desktopAPI.onFullScreenChanged(() => calls.push('full screen'));
    expect(FakeEventSource.opened.map(({ url }) => url)).toEqual(['/api/events']);

    push({ channel: 'mindmap:nodes-changed', payload: { mindmap_id: 1 } });
    FakeEventSource.opened[0]!.onmessage({ data: 'no JSON' });
    push({ channel: 'window:full-screen-changed', payload: true });
    expect(calls).toEqual([{ mindmap_id: 1 }]);
    expect(complaint).toHaveBeenCalledOnce();

    unsubscribe();
    push({ channel: 'mindmap:nodes-changed', payload: { mindmap_id: 2 } });
    expect(calls).toHaveLength(1);
  });

  it('may have been missed when the connection is back after a break', () => {
    const resumed = vi.fn();
    window.addEventListener(bridge.EVENTS_RESUMED, resumed);
    desktopAPI.onReviewChanged(() => {});
    const [stream] = FakeEventSource.opened;
    stream!.onopen();
    expect(resumed).not.toHaveBeenCalled();
    stream!.onerror();
    stream!.onopen();
    expect(resumed).toHaveBeenCalledOnce();
  });
});

describe('the file picker', () => {
  const open = async () => {
    const { pickAndUploadFiles } = await import('./filePicker.ts');
    const picked = pickAndUploadFiles();
    return { picked, input: document.querySelector<HTMLInputElement>('input[type=file]')! };
  };

  it('uploads the chosen files and leaves out those that fail', async () => {
    const { picked, input } = await open();
    const files = ['书 1.pdf', 'broken.pdf'].map((name) => new File(['text'], name));
    Object.defineProperty(input, 'files', { value: files });
    const stored = { filepath: '/data/1', filename: '书 1.pdf', file_type: 'pdf', file_size: 4 };
    fetched
      .mockResolvedValueOnce(new Response(JSON.stringify(stored)))
      .mockResolvedValueOnce(new Response('{"ok":false,"error":"full"}', { status: 400 }));
    input.dispatchEvent(new Event('change'));
    expect(await picked).toEqual([stored]);
    expect(fetched.mock.calls[0]![1]?.headers).toEqual({ 'x-file-name': '%E4%B9%A6%201.pdf' });
    expect(document.querySelector('input')).toBeNull();
  });

  it('gives null when it was closed without a choice', async () => {
    vi.useFakeTimers();
    const { picked } = await open();
    window.dispatchEvent(new Event('focus'));
    await vi.advanceTimersByTimeAsync(400);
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
