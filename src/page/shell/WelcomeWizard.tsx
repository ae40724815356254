import './wizard.css';
import { createEffect, createSignal, For, Match, on, Show, Switch } from 'solid-js';
import { Portal } from 'solid-js/web';
import type { ProviderType } from '../../shared/records/provider.ts';
import { BaseUrlField } from '../settings/providers/BaseUrlField.tsx';
import { PROVIDER_TYPE_LABELS } from '../settings/providers/providerValues.ts';
import { createActions } from '../ui/actions.ts';
import { keepWhileComposing } from '../ui/composing.ts';
import { holdFocus } from '../ui/holdFocus.ts';
import { saveSetting } from '../ui/pageSettings.ts';
import { TextField } from '../ui/TextField.tsx';
import { Logo } from './Logo.tsx';

const PROVIDER_TYPES = Object.entries({ ...PROVIDER_TYPE_LABELS, local: 'Local / Ollama' });

const KEY_HINTS = [
  '双击节点编辑内容',
  'Space 打开/关闭描述面板',
  '+ / - 折叠或展开节点',
  '方向键在节点间导航',
  'Delete 删除选中节点',
];

/** The first start of someone who brings a model provider of their own. */
export function WelcomeWizard(props: { onComplete: () => void }) {
  const [step, setStep] = createSignal(0);
  const saving = createActions();
  const [name, setName] = createSignal('');
  const [type, setType] = createSignal<ProviderType>('openai');
  const [apiKey, setApiKey] = createSignal('');
  const [baseUrl, setBaseUrl] = createSignal('');
  const [model, setModel] = createSignal('');
  /** What was saved once is changed by the next save, not saved a second time. */
  let providerId: number | undefined;
  let card!: HTMLFormElement;
  holdFocus(() => card);
  createEffect(on(step, () => card.querySelector('input')?.focus(), { defer: true }));

  const complete = () => name().trim() !== '' && model().trim() !== '';

  const saveProvider = async () => {
    const isDone = await saving.run(
      'save provider',
      async () => {
        const saved = await desktopAPI.settings.saveProvider({
          id: providerId,
          display_name: name().trim(),
          provider_type: type(),
          api_key: apiKey(),
          base_url: baseUrl().trim() || undefined,
          model_id: model().trim(),
          is_default: true,
        });
        providerId = saved.id;
        await saveSetting('firstTimeComplete', true);
      },
      (reason) => `保存失败: ${reason}`,
    );
    if (isDone) setStep(2);
    else alert(saving.error);
  };
  const goOn = (event: Event) => {
    event.preventDefault();
    if (step() === 0) setStep(1);
    else if (step() === 1) saveProvider();
    else props.onComplete();
  };

  return (
    <Portal>
      <div class="wizard-overlay">
        <form
          ref={card}
          class="wizard-card floating"
          tabIndex={-1}
          onSubmit={goOn}
          onKeyDown={keepWhileComposing}
        >
          <div class="wizard-progress">
            <For each={[0, 1, 2]}>
              {(dot) => (
                <span class="wizard-dot" classList={{ active: dot === step(), completed: dot < step() }} />
              )}
            </For>
          </div>
          <div class="wizard-content">
            <Switch>
              <Match when={step() === 0}>
                <Logo />
                <h1>欢迎使用 Quorvantile</h1>
                <p>Quorvantile 是一款 AI 驱动的思维导图工具，帮助您快速整理思路、 生成创意并可视化知识。</p>
                <p>让我们花一分钟完成初始配置。</p>
              </Match>
              <Match when={step() === 1}>
                <h1>配置 AI 提供商</h1>
                <p>设置您偏好的 AI 服务，用于思维导图的智能生成与扩展。</p>
                <TextField label="显示名称" value={name()} onText={setName} placeholder="例如：我的 OpenAI" />
                <label class="form-group">
                  <span>提供商类型</span>
                  <select
                    class="form-input"
                    value={type()}
                    onChange={(event) => setType(event.currentTarget.value as ProviderType)}
                  >
                    <For each={PROVIDER_TYPES}>
                      {([value, label]) => <option value={value}>{label}</option>}
                    </For>
                  </select>
                </label>
                <TextField
                  label="API Key"
                  type="password"
                  value={apiKey()}
                  onText={setApiKey}
                  placeholder="sk-..."
                />
                <BaseUrlField type={type()} value={baseUrl()} onText={setBaseUrl} />
                <TextField label="模型 ID" value={model()} onText={setModel} placeholder="gpt-4o" />
              </Match>
              <Match when={step() === 2}>
                <h1>准备就绪</h1>
                <p>配置完成！您可以开始创建思维导图了。</p>
                <p>快捷键提示：</p>
                <ul class="well">
                  <For each={KEY_HINTS}>{(hint) => <li>{hint}</li>}</For>
                </ul>
              </Match>
            </Switch>
          </div>
          <div class="wizard-actions">
            <Show when={step() > 0}>
              <button type="button" class="btn" disabled={saving.busy} onClick={() => setStep(step() - 1)}>
                上一步
              </button>
            </Show>
            <button
              type="submit"
              class="btn btn-primary"
              disabled={saving.busy || (step() === 1 && !complete())}
            >
              {saving.busy ? '保存中...' : step() === 2 ? '开始使用' : '下一步'}
            </button>
          </div>
        </form>
      </div>
    </Portal>
  );
}
