import { expect, test } from 'vitest';
import type { TtsConfigView, TtsProviderView, TtsSettings } from '../../../shared/records/speech.ts';
import { buildTtsPatch, startValues } from './ttsForm.ts';

const provider: TtsProviderView = {
  model: '',
  voice: 'v',
  app_id: '',
  has_api_key: true,
  has_token: true,
  custom_voices: [],
  needs: [],
};
const cloned = [
  { speaker_id: 'custom_1', name: '一' },
  { speaker_id: 'custom_2', name: '二' },
];
const view: TtsConfigView = {
  provider: 'volcano',
  enabled: true,
  ready: true,
  providers: {
    dashscope: { ...provider, model: 'm' },
    volcano: { ...provider, app_id: 'a', custom_voices: cloned },
    builtin: provider,
  },
};

test.each<[string, (form: TtsSettings) => void, object]>([
  ['nothing', () => {}, {}],
  [
    'blanks, which would clear a key',
    (form) => {
      form.volcano.token = ' ';
      form.volcano.app_id = '';
      form.dashscope.model = ' m ';
    },
    {},
  ],
  [
    'another provider, its key and its voice',
    (form) => {
      form.provider = 'dashscope';
      form.dashscope.api_key = ' key\n';
      form.dashscope.voice = 'Cherry';
    },
    { provider: 'dashscope', dashscope: { api_key: 'key', voice: 'Cherry' } },
  ],
  [
    'cloned voices in another order, and one without an id',
    (form) => {
      form.volcano.custom_voices = [cloned[1]!, cloned[0]!, { speaker_id: ' ', name: '三' }];
    },
    { volcano: { custom_voices: [cloned[1], cloned[0]] } },
  ],
])('sends what was changed: %s', (_, change, patch) => {
  const form = startValues(view);
  change(form);
  expect(buildTtsPatch(view, form)).toEqual(patch);
});
