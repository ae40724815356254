import './speech.css';
import { createEffect, createSignal, type JSX, on, Show } from 'solid-js';
import { createStore } from 'solid-js/store';
import type { AiServiceMode, BuiltinVoice } from '../../../shared/records/builtin.ts';
import type { TtsConfigView } from '../../../shared/records/speech.ts';
import { createActions } from '../../ui/actions.ts';
import { ErrorLine } from '../../ui/ErrorLine.tsx';
import { createHostData } from '../../ui/hostData.ts';
import { buildVoiceGroups, TTS_PROVIDER_LABELS, voiceShortLabel } from '../../voice/voices.ts';
import { previewVoice } from './previewVoice.ts';
import { DashscopeFields, VolcanoFields } from './providerFields.tsx';
import { buildTtsPatch, startValues } from './ttsForm.ts';
import { VoiceSelect } from './VoiceSelect.tsx';

/** Whether lectures are spoken, by whom, and with which voice. */
export function TtsSettings(props: { mode: AiServiceMode }) {
  const config = createHostData('TTS config', () => desktopAPI.tts.getConfig(), {
    of: () => props.mode,
    say: (reason) => `读取语音配置失败: ${reason}`,
  });
  const builtinVoices = createHostData('built-in voices', () => desktopAPI.builtin.voices(), {
    of: () => props.mode === 'builtin',
  });

  return (
    <section class="settings-card sheet">
      <Show when={config()}>
        {(view) => (
          <TtsForm
            mode={props.mode}
            view={view()}
            builtinVoices={builtinVoices() ?? []}
            onSaved={(next) => config.change(() => next)}
          />
        )}
      </Show>
      <ErrorLine text={config.error} />
    </section>
  );
}

interface TtsFormProps {
  mode: AiServiceMode;
  view: TtsConfigView;
  builtinVoices: BuiltinVoice[];
  onSaved: (view: TtsConfigView) => void;
}

function TtsForm(props: TtsFormProps) {
  const [form, setForm] = createStore(startValues(props.view));
  createEffect(
    on(
      () => props.view,
      (view) => setForm(startValues(view)),
      { defer: true },
    ),
  );
  const saving = createActions();
  const previewing = createActions();
  const [done, setDone] = createSignal('');

  const saveChanges = () =>
    saving.run(
      'save TTS config',
      async () => {
        const patch = buildTtsPatch(props.view, form);
        if (Object.keys(patch).length > 0) props.onSaved(await desktopAPI.tts.setConfig(patch));
      },
      (reason) => `保存失败: ${reason}`,
    );
  const save = async (event: Event) => {
    event.preventDefault();
    setDone('');
    previewing.clearError();
    if (await saveChanges()) setDone('已保存');
  };
  /** What was just chosen is what one wants to hear, so it is saved first. */
  const preview = () => {
    setDone('');
    return previewing.run(
      'synthesize TTS preview',
      async () => {
        const isPlaying = await previewVoice(async () =>
          (await saveChanges()) ? desktopAPI.tts.synthesize(previewText()) : null,
        );
        if (isPlaying) setDone('试听已开始播放');
      },
      (reason) => `试听失败: ${reason}`,
    );
  };
  const previewText = () => {
    const { provider } = form;
    const own = { cloned: form.volcano.custom_voices, builtin: props.builtinVoices };
    const name = provider ? voiceShortLabel(provider, form[provider].voice, own) : '';
    return `同学你好，我是${name}。这段是试听，上课时我会像这样，带你一个节点一个节点看懂这张思维导图。`;
  };

  return (
    <form class="speech-form" onSubmit={save}>
      <label class="speech-switch">
        <span>上课朗读</span>
        <input
          type="checkbox"
          checked={form.enabled}
          onChange={(event) => setForm('enabled', event.currentTarget.checked)}
        />
      </label>
      <Show
        when={props.mode === 'custom'}
        fallback={
          <>
            <VoiceSelect
              groups={buildVoiceGroups('builtin', { builtin: props.builtinVoices })}
              value={form.builtin.voice}
              onChoose={(voice) => setForm('builtin', { voice })}
            />
            <p class="speech-note">
              用麦克风说话要有阿里云或豆包的密钥：先在「AI
              服务」里改选「自定义AI服务」，回到这里填好，再改选回来也一样能用。
            </p>
          </>
        }
      >
        <div class="speech-providers">
          <ProviderChoice
            label={TTS_PROVIDER_LABELS.dashscope}
            needs={props.view.providers.dashscope.needs}
            chosen={form.provider === 'dashscope'}
            onChoose={() => setForm('provider', 'dashscope')}
          >
            <DashscopeFields
              values={form.dashscope}
              stored={props.view.providers.dashscope}
              onChange={(fields) => setForm('dashscope', fields)}
            />
          </ProviderChoice>
          <ProviderChoice
            label={TTS_PROVIDER_LABELS.volcano}
            needs={props.view.providers.volcano.needs}
            chosen={form.provider === 'volcano'}
            onChoose={() => setForm('provider', 'volcano')}
          >
            <VolcanoFields
              values={form.volcano}
              stored={props.view.providers.volcano}
              onChange={(fields) => setForm('volcano', fields)}
            />
          </ProviderChoice>
        </div>
      </Show>
      <ErrorLine text={saving.error || previewing.error} />
      <Show when={done()}>
        <p class="ok-line" role="status">
          {done()}
        </p>
      </Show>
      <div class="settings-buttons">
        <button type="button" class="btn" disabled={previewing.busy || saving.busy} onClick={preview}>
          {previewing.busy ? '合成中…' : '试听'}
        </button>
        <button type="submit" class="btn btn-primary" disabled={saving.busy}>
          {saving.busy ? '保存中…' : '保存设置'}
        </button>
      </div>
    </form>
  );
}

interface ProviderChoiceProps {
  label: string;
  needs: string[];
  chosen: boolean;
  onChoose: () => void;
  /** The fields, shown below the chosen one. */
  children: JSX.Element;
}

function ProviderChoice(props: ProviderChoiceProps) {
  const isReady = () => props.needs.length === 0;
  return (
    <div class="speech-provider" classList={{ active: props.chosen }}>
      <label>
        <input type="radio" name="speech-provider" checked={props.chosen} onChange={() => props.onChoose()} />
        <span>{props.label}</span>
        <small classList={{ ready: isReady() }}>
          {isReady() ? '已就绪' : `还要填 ${props.needs.join('、')}`}
        </small>
      </label>
      <Show when={props.chosen}>
        <div class="speech-fields">{props.children}</div>
      </Show>
    </div>
  );
}
