import type {
  CustomVoice,
  TtsConfigPatch,
  TtsConfigView,
  TtsSettings,
} from '../../../shared/records/speech.ts';

/** What the form begins with. No key comes back from the host, so their fields are empty. */
export function startValues({ enabled, provider, providers }: TtsConfigView): TtsSettings {
  const { builtin, dashscope, volcano } = providers;
  return {
    enabled,
    provider,
    builtin: { voice: builtin.voice },
    dashscope: { model: dashscope.model, voice: dashscope.voice, api_key: '' },
    volcano: {
      voice: volcano.voice,
      app_id: volcano.app_id,
      token: '',
      api_key: '',
      custom_voices: volcano.custom_voices.map((voice) => ({ ...voice })),
    },
  };
}

/** Only what was changed. Blank fields are left out: a blank key would clear the stored one. */
export function buildTtsPatch(view: TtsConfigView, form: TtsSettings): TtsConfigPatch {
  const stored = startValues(view);
  const patch: TtsConfigPatch = {};
  if (form.enabled !== stored.enabled) patch.enabled = form.enabled;
  if (form.provider !== stored.provider) patch.provider = form.provider;
  const sections = {
    builtin: changedFields(stored.builtin, form.builtin),
    dashscope: changedFields(stored.dashscope, form.dashscope),
    volcano: changedFields(stored.volcano, form.volcano),
  };
  const changed = Object.entries(sections).filter(([, section]) => Object.keys(section).length > 0);
  return Object.assign(patch, Object.fromEntries(changed));
}

type Fields = Record<string, string | CustomVoice[]>;

function changedFields(stored: Fields, typed: Fields): Fields {
  const fields = Object.entries(typed).map(([name, value]) => [name, tidied(value)] as const);
  const isChanged = ([name, value]: (typeof fields)[number]) =>
    value !== '' && JSON.stringify(value) !== JSON.stringify(stored[name]);
  return Object.fromEntries(fields.filter(isChanged));
}

/** Without the blanks that are easily typed or pasted along, and without voices that nobody can use. */
function tidied(value: string | CustomVoice[]): string | CustomVoice[] {
  if (typeof value === 'string') return value.trim();
  return value
    .map(({ speaker_id, name }) => ({ speaker_id: speaker_id.trim(), name: name.trim() }))
    .filter(({ speaker_id }) => speaker_id !== '');
}
