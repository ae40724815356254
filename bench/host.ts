/** What a browser of the network feels: the way of a call through the running host, and what a large upload costs it. */
import { type RunningHost, startHost } from '../e2e/host.ts';
import { startSpeechServices } from '../fakes/speech.ts';
import { residentMemory, show, showOther } from './measure.ts';

const CALLS = 1000;
const UPLOAD_MB = 500;
const MB = 1024 * 1024;

export async function benchHost(): Promise<void> {
  const speech = await startSpeechServices();
  const host = await startHost({ env: { QUORVANTILE_DASHSCOPE_URL: speech.url } });
  try {
    console.log('Host');
    const trip = await roundTrip(() => host.invoke('db:listMindmaps'));
    show('a call over HTTP and back', trip);
    await host.invoke('tts:setConfig', { provider: 'dashscope', dashscope: { api_key: 'key' } });
    const sentence = await roundTrip(() => host.invoke('tts:audioSrc', '光在水里走得慢一些。'.repeat(4)));
    show('a sentence that was spoken before', sentence);
    if (process.platform !== 'linux') return;
    const idle = residentMemory(host.pid);
    const peak = await uploadPeak(host);
    showOther('memory while idle', `${idle.toFixed(0)} MB`);
    showOther(`more while ${UPLOAD_MB} MB are uploaded`, `${(peak - idle).toFixed(0)} MB`);
  } finally {
    await host.stop();
    await speech.close();
  }
}

async function roundTrip(call: () => Promise<unknown>): Promise<number> {
  await call();
  const start = performance.now();
  for (let i = 0; i < CALLS; i++) await call();
  return (performance.now() - start) / CALLS;
}

async function uploadPeak(host: RunningHost): Promise<number> {
  let peak = 0;
  const watch = setInterval(() => {
    peak = Math.max(peak, residentMemory(host.pid));
  }, 10);
  const megabyte = new Uint8Array(MB).fill(65);
  let sent = 0;
  const body = new ReadableStream({
    pull(controller) {
      if (sent++ < UPLOAD_MB) controller.enqueue(megabyte);
      else controller.close();
    },
  });
  const headers = { 'x-file-name': 'book.txt' };
  const response = await fetch(`${host.url}/api/files`, {
    method: 'POST',
    headers,
    body,
    duplex: 'half',
  } as RequestInit);
  clearInterval(watch);
  if (!response.ok) throw new Error(await response.text());
  return peak;
}
