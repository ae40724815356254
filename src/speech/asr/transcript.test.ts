import { expect, test } from 'vitest';
import { createTranscript } from './transcript.ts';

const said = (text: string, start_time?: number) => ({ text, definite: true, start_time });
const saying = (text: string, start_time?: number) => ({ text, definite: false, start_time });
const utterances = (...list: object[]) => JSON.stringify({ result: { utterances: list } });

test.each([
  [
    'what is final stays, and what follows grows',
    [
      [utterances(said('你好', 0)), '你好', ''],
      [utterances(said('你好', 0), saying('今天', 900)), '你好', '今天'],
      [utterances(said('你好', 0), said('今天天气', 900)), '你好今天天气', ''],
    ],
  ],
  [
    'without times the place in the list counts, and a corrected sentence keeps its place',
    [
      [utterances(said('一'), said('二')), '一二', ''],
      [utterances(said('壹'), said('二'), saying('三')), '壹二', '三'],
    ],
  ],
  [
    'plain texts do until there are utterances',
    [
      ['你', '', '你'],
      ['{"text":"你好"}', '', '你好'],
      ['{"payload_msg":{"result":{"text":"你好啊"}}}', '', '你好啊'],
      [utterances(saying('您', 0)), '', '您'],
      ['{"text":"你好"}', '', '您'],
    ],
  ],
])('%s', (_, results) => {
  const transcript = createTranscript();
  for (const [result, committed, partial] of results) {
    transcript.read(result!, 0);
    expect([transcript.committed(), transcript.partial()]).toEqual([committed, partial]);
  }
});

test('a second connection begins at zero again and is put behind the first', () => {
  const transcript = createTranscript();
  transcript.read(utterances(said('你好', 0)), 0);
  transcript.read(utterances(said('再见', 0)), 1);
  expect(transcript.committed()).toBe('你好再见');
});
