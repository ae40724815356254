import './embeddings.css';
import { createSignal, Show } from 'solid-js';
import { createStore } from 'solid-js/store';
import type { EmbeddingConfigView } from '../../../shared/records/knowledge.ts';
import { isSameService } from '../../../shared/sameService.ts';
import { createActions } from '../../ui/actions.ts';
import { Choices } from '../../ui/Choices.tsx';
import { keepWhileComposing } from '../../ui/composing.ts';
import { ErrorLine } from '../../ui/ErrorLine.tsx';
import { createHostData } from '../../ui/hostData.ts';
import { TextField } from '../../ui/TextField.tsx';
import { EMBEDDING_PRESETS, matchPreset } from './presets.ts';

const SAVED = '已保存';

/** Which service turns the documents of knowledge bases into vectors. */
export function EmbeddingSettings() {
  const config = createHostData('embedding config', () => desktopAPI.kb.getEmbeddingConfig());
  return (
    <section class="settings-card sheet">
      <Show when={!config.loading}>
        <EmbeddingForm config={config() ?? null} onSaved={config.reload} />
      </Show>
      <ErrorLine text={config.error} />
    </section>
  );
}

function EmbeddingForm(props: { config: EmbeddingConfigView | null; onSaved: () => Promise<void> }) {
  const startValues = () => {
    const { baseUrl = '', model = '' } = props.config ?? {};
    return { preset: matchPreset(baseUrl), baseUrl, model, apiKey: '' };
  };
  const [form, setForm] = createStore(startValues());
  const [message, setMessage] = createSignal('');
  const saving = createActions();
  const say = (text: string) => {
    saving.clearError();
    setMessage(text);
  };

  const choose = (id: string) => {
    const preset = EMBEDDING_PRESETS.find((each) => each.id === id)!;
    say('');
    // What was typed stays where the preset has nothing to say.
    setForm({ preset, baseUrl: preset.baseUrl || form.baseUrl, model: preset.model || form.model });
  };
  /** A key is there for the service whose address stands in the form. */
  const hasKey = () => props.config?.hasApiKey === true && isSameService(props.config.baseUrl, form.baseUrl);
  const missing = (): string => {
    if (form.baseUrl.trim() === '' || form.model.trim() === '') return '服务地址和模型名都还空着';
    return form.preset.needsKey && !hasKey() && form.apiKey.trim() === '' ? 'API Key 还空着，填完再保存' : '';
  };
  const save = async (event: Event) => {
    event.preventDefault();
    say(missing());
    if (message()) return;
    const isSaved = await saving.run(
      'save embedding config',
      async () => {
        await desktopAPI.kb.saveEmbeddingConfig({
          baseUrl: form.baseUrl.trim(),
          apiKey: form.apiKey.trim(),
          model: form.model.trim(),
        });
        await props.onSaved();
      },
      (reason) => `保存失败：${reason}`,
    );
    if (!isSaved) return;
    setForm(startValues());
    setMessage(SAVED);
  };

  return (
    <form class="embedding-form" onSubmit={save} onKeyDown={keepWhileComposing}>
      <div class="form-group">
        <span>向量服务</span>
        <Choices
          label="向量服务"
          options={EMBEDDING_PRESETS.map(({ id, label }) => [id, label] as const)}
          value={form.preset.id}
          onChoose={choose}
        />
      </div>
      <div class="form-row">
        <TextField
          label="服务地址"
          placeholder="https://api.example.com/v1"
          spellcheck={false}
          value={form.baseUrl}
          onText={(text) => setForm('baseUrl', text)}
        />
        <TextField
          label="模型名"
          placeholder="BAAI/bge-m3"
          spellcheck={false}
          value={form.model}
          onText={(text) => setForm('model', text)}
        />
      </div>
      <Show when={form.preset.needsKey}>
        <TextField
          label="API Key"
          type="password"
          spellcheck={false}
          placeholder={hasKey() ? '已配置（留空则不修改）' : '填这一家的 API Key'}
          value={form.apiKey}
          onText={(text) => setForm('apiKey', text)}
        />
      </Show>
      <Show when={message() === SAVED} fallback={<ErrorLine text={message() || saving.error} />}>
        <p class="ok-line" role="status">
          {SAVED}
        </p>
      </Show>
      <div class="settings-buttons">
        <button type="submit" class="btn btn-primary" disabled={saving.busy}>
          {saving.busy ? '保存中…' : '保存'}
        </button>
      </div>
    </form>
  );
}
