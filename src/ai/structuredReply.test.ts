import { expect, test } from 'vitest';
import { readStructuredReply } from './structuredReply.ts';

const schema = {
  type: 'object',
  properties: { slides: { type: 'array' }, note: { type: 'string' } },
  required: ['slides'],
};
const good = '{"slides": [{"title": "```"}], "note": 7}';
const value = (given: unknown) => ({ result: [{ value: given }] });
const problem = (data: string) => ({ result: [], error: { message: expect.any(String), data } });

test('numbers and truth values lose the quotes that a model has put around them, texts keep theirs', () => {
  const card = {
    type: 'object',
    properties: {
      id: { type: 'number' },
      title: { type: 'string' },
      below: { type: 'array', items: { $ref: '#/$defs/card' } },
    },
  };
  const form = {
    properties: {
      done: { type: 'boolean' },
      card: { $ref: '#/$defs/card' },
      ids: { items: card.properties.id },
    },
    required: ['done'],
    $defs: { card },
  };
  const reply = {
    done: 'False',
    card: { id: ' 2', title: '12', below: [{ id: '#3' }, { id: '三' }, { id: '' }] },
    ids: ['-0.5', 4, '1 2'],
  };
  expect(readStructuredReply(JSON.stringify(reply), form)).toEqual(
    value({
      done: false,
      card: { id: 2, title: '12', below: [{ id: 3 }, { id: '三' }, { id: '' }] },
      ids: [-0.5, 4, '1 2'],
    }),
  );
});

test.each([
  ['blank', ' \n', { result: [] }],
  ['an object, its optional and inner parts unchecked', good, value(JSON.parse(good))],
  ['a fenced object', `\`\`\`json\n${good}\n\`\`\`\n`, value(JSON.parse(good))],
  ['an object after a colon in prose', `Here is the JSON: ${good} Enjoy!`, value(JSON.parse(good))],
  ['a formula with one backslash', String.raw`{"slides": ["\frac"]}`, value({ slides: [String.raw`\frac`] })],
  ['prose', '抱歉，我做不到。', value('抱歉，我做不到。')],
  [
    'a cut-off object, without the fence that opened it',
    '```json\n{"slides": [{"ti',
    problem('{"slides": [{"ti'),
  ],
  ['a missing field', 'So: {"note": "x"}', problem('{"note": "x"}')],
  ['a field of the wrong type', '{"slides": {}}', problem('{"slides": {}}')],
])('%s', (_, reply, expected) => {
  expect(readStructuredReply(reply, schema)).toEqual(expected);
});
