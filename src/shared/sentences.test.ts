import { describe, expect, it } from 'vitest';
import {
  estimateNarrationSeconds,
  estimateSpeechMs,
  splitLongSentence,
  splitSubtitles,
} from './sentences.ts';
import { joinSpeech, markdownToSpeechText } from './speechText.ts';

const chinese = (length: number) => `${'字'.repeat(length - 1)}。`;

describe('subtitle lines', () => {
  it.each([
    ['他说：“走吧。”然后走了。', ['他说：“走吧。”然后走了。']],
    ['Pi is 3.14. See e.g.this.', ['Pi is 3.14. See e.g.this.']],
    ['等等……然后呢？！', ['等等…… 然后呢？！']],
    [chinese(12).repeat(5), [chinese(12).repeat(3), chinese(12).repeat(2)]],
    [' \n ', []],
  ])('%j', (text, lines) => expect(splitSubtitles(text)).toEqual(lines));

  it('cuts a long sentence after its last comma that fits, never inside brackets or numbers', () => {
    const text = (first: string, second: string) =>
      `${'字'.repeat(29)}${first}${'字'.repeat(19)}${second}${'字'.repeat(20)}`;
    expect(splitLongSentence(text('，', '，'), 60).map((piece) => piece.length)).toEqual([50, 20]);
    expect(splitLongSentence(`（${text('，', '，')}）`, 60)).toHaveLength(1);
    expect(splitLongSentence(`${'字'.repeat(40)}1,000${'字'.repeat(30)}；完`, 60)).toHaveLength(2);
    expect(splitLongSentence(text('；', '，'), 60)[0]).toHaveLength(30);
  });
});

it('estimates the time to speak', () => {
  expect([estimateSpeechMs(''), estimateSpeechMs('x'.repeat(10)), estimateSpeechMs('x'.repeat(400))]).toEqual(
    [600, 3000, 90_000],
  );
  expect([estimateNarrationSeconds('一二三四五'), estimateNarrationSeconds('')]).toEqual([2, 1]);
});

it('joins Chinese without a space', () => {
  expect([joinSpeech('好。', '走'), joinSpeech('好。', 'Go')]).toEqual(['好。走', '好。 Go']);
});

it('speaks text, not tables, code, pictures or marks', () => {
  const markdown =
    '## 题\n\n- 一 [链接](x)\n  - 二\n1. **三**\n\n|a|b|\n|-|-|\n\n![图](y)\n```js\ncode\n```\n> 引 $x^2$';
  expect(markdownToSpeechText(markdown)).toBe('题 一 链接 二 1. 三 引 x²');
  expect(markdownToSpeechText('由 P(A|B) 得出\n\n甲 | 乙\n--- | ---\n一 | 二\n\n而 |x| = 1')).toBe(
    '由 P(A|B) 得出 而 |x| = 1',
  );
});
