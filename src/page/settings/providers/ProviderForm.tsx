import { createSignal, For, onMount, Show } from 'solid-js';
import {
  type AiProvider,
  DEFAULT_MAX_TOKENS,
  DEFAULT_TEMPERATURE,
  type ProviderType,
} from '../../../shared/records/provider.ts';
import { createActions } from '../../ui/actions.ts';
import { keepWhileComposing } from '../../ui/composing.ts';
import { TextField } from '../../ui/TextField.tsx';
import { BaseUrlField } from './BaseUrlField.tsx';
import { PROVIDER_TYPE_LABELS, providerInput, startValues, typeOfAddress } from './providerValues.ts';

interface ProviderFormProps {
  /** The provider to change; without one the form adds a new one. */
  provider?: AiProvider;
  /** Lessons and reviews only work with a default: where there is none, a new provider offers itself. */
  isDefaultMissing?: boolean;
  onSaved: () => Promise<void>;
  onCancel: () => void;
}

interface Result {
  ok: boolean;
  text: string;
}

export function ProviderForm(props: ProviderFormProps) {
  // Only the fields show them, and each field knows what was typed into it.
  const values = startValues(props.provider, props.isDefaultMissing);
  const [type, setType] = createSignal(values.provider_type);
  const chooseType = (chosen: ProviderType) => {
    values.provider_type = setType(chosen);
  };
  let isTypeChosen = props.provider !== undefined;
  const [moreShown, setMoreShown] = createSignal(false);
  const [result, setResult] = createSignal<Result>();
  const saving = createActions();
  const testing = createActions();
  let form!: HTMLFormElement;
  // The button that opened an empty form has gone, and the focus with it.
  onMount(() => props.provider ?? form.querySelector('input')!.focus());

  const textOf = (name: 'display_name' | 'api_key' | 'model_id' | 'base_url') => ({
    value: values[name],
    onText: (text: string) => {
      values[name] = text;
    },
  });
  const save = async (event: Event) => {
    event.preventDefault();
    if (saving.busy) return;
    const isDone = await saving.run(
      'save provider',
      async () => {
        await desktopAPI.settings.saveProvider(providerInput(values, props.provider?.id));
        await props.onSaved();
      },
      (reason) => `保存失败：${reason}`,
    );
    if (!isDone) setResult({ ok: false, text: saving.error });
  };
  const test = async () => {
    setResult(undefined);
    const isDone = await testing.run(
      'test provider',
      async () => {
        const answer = await desktopAPI.ai.testProvider(providerInput(values, props.provider?.id ?? 0));
        if (!answer.success) throw new Error(answer.error || '请检查 API Key、Base URL 和模型 ID');
      },
      (reason) => `连接失败：${reason}`,
    );
    setResult({ ok: isDone, text: isDone ? '连接成功，可以用' : testing.error });
  };

  return (
    <form ref={form} class="provider-form" noValidate onSubmit={save} onKeyDown={keepWhileComposing}>
      <div class="form-row">
        <TextField label="显示名称" placeholder="例如：OpenAI GPT-4" {...textOf('display_name')} />
        <label class="form-group">
          <span>提供商类型</span>
          <select
            class="form-input"
            value={type()}
            onChange={(event) => {
              isTypeChosen = true;
              chooseType(event.currentTarget.value as ProviderType);
            }}
          >
            <For each={Object.entries(PROVIDER_TYPE_LABELS)}>
              {([value, label]) => <option value={value}>{label}</option>}
            </For>
          </select>
        </label>
      </div>
      <div class="form-row">
        <TextField
          label="API Key"
          type="password"
          placeholder="sk-..."
          {...textOf('api_key')}
          // A stored key can only be replaced as a whole.
          onFocus={(event) => event.currentTarget.select()}
        />
        <TextField label="模型 ID" placeholder="gpt-4" {...textOf('model_id')} />
      </div>
      <BaseUrlField
        type={type()}
        value={values.base_url}
        onText={(text) => {
          values.base_url = text;
          if (!isTypeChosen) chooseType(typeOfAddress(text));
        }}
      />
      <Show when={moreShown()}>
        <div class="form-row">
          <TextField
            label="温度"
            type="number"
            step="0.1"
            min="0"
            max="2"
            placeholder={String(DEFAULT_TEMPERATURE)}
            value={values.temperature}
            onText={(text) => {
              values.temperature = Number.parseFloat(text);
            }}
          />
          <TextField
            label="最大 Token"
            type="number"
            min="1"
            placeholder={String(DEFAULT_MAX_TOKENS)}
            value={values.max_tokens}
            onText={(text) => {
              values.max_tokens = Number.parseInt(text, 10);
            }}
          />
        </div>
      </Show>
      <Show when={result()}>
        {(line) => (
          <p class="test-result" classList={{ success: line().ok, error: !line().ok }} role="status">
            {line().text}
          </p>
        )}
      </Show>
      <div class="provider-form-foot">
        <label class="provider-default-pick">
          <input
            type="checkbox"
            checked={Boolean(values.is_default)}
            onChange={(event) => {
              values.is_default = event.currentTarget.checked;
            }}
          />
          设为默认提供商
        </label>
        <div class="provider-form-actions">
          <button
            type="button"
            class="btn btn-ghost provider-more-toggle"
            onClick={() => setMoreShown(!moreShown())}
          >
            {moreShown() ? '收起更多设置' : '更多设置'}
          </button>
          <button type="button" class="btn btn-ghost" onClick={() => props.onCancel()}>
            取消
          </button>
          <button type="button" class="btn" disabled={testing.busy} onClick={test}>
            {testing.busy ? '测试中…' : '测试连接'}
          </button>
          <button type="submit" class="btn btn-primary" disabled={saving.busy}>
            {props.provider ? '保存修改' : '添加提供商'}
          </button>
        </div>
      </div>
    </form>
  );
}
