/** What each speech provider of the user's own wants to know. */
import { Index } from 'solid-js';
import type {
  CustomVoice,
  TtsProviderId,
  TtsProviderView,
  TtsSettings,
} from '../../../shared/records/speech.ts';
import { TextField } from '../../ui/TextField.tsx';
import { buildVoiceGroups } from '../../voice/voices.ts';
import { VoiceSelect } from './VoiceSelect.tsx';

interface FieldsProps<Id extends TtsProviderId> {
  values: TtsSettings[Id];
  stored: TtsProviderView;
  onChange: (fields: Partial<TtsSettings[Id]>) => void;
}

export function DashscopeFields(props: FieldsProps<'dashscope'>) {
  return (
    <>
      <KeyField
        label="API Key"
        placeholder="填入阿里云 DashScope API Key"
        isStored={props.stored.has_api_key}
        value={props.values.api_key}
        onText={(api_key) => props.onChange({ api_key })}
      />
      <div class="form-row">
        <TextField
          label="模型"
          placeholder="qwen3-tts-flash"
          value={props.values.model}
          onText={(model) => props.onChange({ model })}
        />
        <VoiceSelect
          groups={buildVoiceGroups('dashscope', {})}
          value={props.values.voice}
          onChoose={(voice) => props.onChange({ voice })}
        />
      </div>
    </>
  );
}

export function VolcanoFields(props: FieldsProps<'volcano'>) {
  const cloned = () => props.values.custom_voices.filter(({ speaker_id }) => speaker_id.trim() !== '');
  return (
    <>
      <div class="form-row">
        <TextField
          label="AppID"
          placeholder="填入豆包语音 AppID"
          value={props.values.app_id}
          onText={(app_id) => props.onChange({ app_id })}
        />
        <KeyField
          label="Access Token"
          placeholder="填入豆包语音 Access Token"
          isStored={props.stored.has_token}
          value={props.values.token}
          onText={(token) => props.onChange({ token })}
        />
      </div>
      <p class="speech-note">
        这两项在豆包语音的「旧版控制台」里。新账号只有一个 API Key：填到「复刻
        Key」，复刻音色和用麦克风说话都能用它。
      </p>
      <KeyField
        label="复刻 Key"
        placeholder="用复刻音色时才要填"
        isStored={props.stored.has_api_key}
        value={props.values.api_key}
        onText={(api_key) => props.onChange({ api_key })}
      />
      <ClonedVoices
        voices={props.values.custom_voices}
        onChange={(custom_voices) => props.onChange({ custom_voices })}
      />
      <VoiceSelect
        groups={buildVoiceGroups('volcano', { cloned: cloned() })}
        value={props.values.voice}
        onChoose={(voice) => props.onChange({ voice })}
      />
    </>
  );
}

interface KeyFieldProps {
  label: string;
  /** While no key is stored. */
  placeholder: string;
  isStored: boolean;
  value: string;
  onText: (text: string) => void;
}

function KeyField(props: KeyFieldProps) {
  return (
    <TextField
      label={props.label}
      type="password"
      placeholder={props.isStored ? '已配置（留空则不修改）' : props.placeholder}
      value={props.value}
      onText={props.onText}
    />
  );
}

interface ClonedVoicesProps {
  voices: CustomVoice[];
  onChange: (voices: CustomVoice[]) => void;
}

function ClonedVoices(props: ClonedVoicesProps) {
  const change = (place: number, fields: Partial<CustomVoice>) =>
    props.onChange(props.voices.map((voice, i) => (i === place ? { ...voice, ...fields } : voice)));
  return (
    <fieldset class="cloned-voices">
      <legend>我的复刻音色</legend>
      <Index each={props.voices}>
        {(voice, place) => (
          <div>
            <input
              class="form-input"
              aria-label="名字"
              placeholder="叫什么名字"
              value={voice().name}
              onInput={(event) => change(place, { name: event.currentTarget.value })}
            />
            <input
              class="form-input"
              aria-label="音色 ID"
              placeholder="custom_12345678"
              spellcheck={false}
              value={voice().speaker_id}
              onInput={(event) => change(place, { speaker_id: event.currentTarget.value })}
            />
            <button
              type="button"
              class="btn btn-ghost"
              onClick={() => props.onChange(props.voices.filter((_, i) => i !== place))}
            >
              删除
            </button>
          </div>
        )}
      </Index>
      <button
        type="button"
        class="btn btn-ghost"
        onClick={() => props.onChange([...props.voices, { speaker_id: '', name: '' }])}
      >
        + 添加一个音色
      </button>
    </fieldset>
  );
}
