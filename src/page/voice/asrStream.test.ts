import { afterEach, expect, it, vi } from 'vitest';
import { eventually } from '../../shared/eventually.fixture.ts';
import { connectAsrStream } from './asrStream.ts';
import { createRecognition } from './hearing.fixture.ts';
import { floatToPcm16 } from './samples.ts';

afterEach(() => vi.unstubAllGlobals());

it('sends one call at a time, all sound in order, and ends after the last word', async () => {
  const { asr } = createRecognition();
  const arrived: number[] = [];
  const answers: (() => void)[] = [];
  asr.streamPush.mockImplementation((_id, pcm) => {
    arrived.push(...pcm);
    return new Promise((resolve) => answers.push(() => resolve(true)));
  });
  asr.streamFinish.mockResolvedValue('说完了');
  vi.stubGlobal('desktopAPI', { asr });

  const stream = await connectAsrStream({ onText() {}, onDied() {} });
  const spoken = Float32Array.from({ length: 12_000 }, (_, i) => i / 12_000);
  stream.push(spoken.subarray(0, 4000));
  await eventually(() => expect(answers).toHaveLength(1));
  for (let start = 4000; start < 12_000; start += 1000) stream.push(spoken.subarray(start, start + 1000));
  const text = stream.finish();
  await Promise.resolve();
  expect(answers).toHaveLength(1);
  answers[0]!();
  await eventually(() => expect(answers).toHaveLength(2));
  expect(asr.streamFinish).not.toHaveBeenCalled();
  answers[1]!();
  expect(await text).toBe('说完了');
  expect(arrived).toEqual([...floatToPcm16(spoken)]);
});

it('keeps what the host could not be reached for, and says when the text is not to be had', async () => {
  const { asr } = createRecognition();
  const arrived: number[] = [];
  asr.streamPush.mockRejectedValueOnce(new Error('连接断了')).mockImplementation(async (_id, pcm) => {
    arrived.push(...pcm);
    return true;
  });
  asr.streamFinish.mockRejectedValue(new Error('连接断了'));
  vi.stubGlobal('desktopAPI', { asr });

  const stream = await connectAsrStream({ onText() {}, onDied() {} });
  const spoken = Float32Array.from({ length: 8000 }, (_, i) => i / 8000);
  stream.push(spoken.subarray(0, 4000));
  await eventually(() => expect(asr.streamPush).toHaveBeenCalledTimes(1));
  stream.push(spoken.subarray(4000));
  await expect(stream.finish()).rejects.toThrow('连接断了');
  expect(arrived).toEqual([...floatToPcm16(spoken)]);
});
