import './settings.css';
import ArrowLeft from 'lucide-solid/icons/arrow-left';
import Search from 'lucide-solid/icons/search';
import X from 'lucide-solid/icons/x';
import { createEffect, createMemo, createSignal, For, Match, Show, Switch } from 'solid-js';
import type { AiServiceMode } from '../../shared/records/builtin.ts';
import { createActions } from '../ui/actions.ts';
import { createHostData } from '../ui/hostData.ts';
import { IconButton } from '../ui/IconButton.tsx';
import { openPage } from '../ui/openPage.ts';
import { readSetting } from '../ui/pageSettings.ts';
import { activeWorkspace } from '../workspace/registry.ts';
import { AiServiceSection, type AiServiceState } from './AiServiceSection.tsx';
import { AgentsEditor } from './agents/AgentsEditor.tsx';
import { DataSection } from './backup/DataSection.tsx';
import { EmbeddingSettings } from './embeddings/EmbeddingSettings.tsx';
import { PromptsManager } from './prompts/PromptsManager.tsx';
import {
  activeSettingsSection,
  SETTINGS_SECTIONS,
  type SettingsSection,
  searchSections,
  setActiveSettingsSection,
} from './sections.ts';
import { TtsSettings } from './speech/TtsSettings.tsx';
import { UpdatePanel } from './UpdatePanel.tsx';

/** The rail of sections at the left, the chosen section beside it. */
export function SettingsPage() {
  const page = createHostData('AI service mode', loadPage);
  const [switched, setSwitched] = createSignal<AiServiceState>();
  const service = createMemo(() => switched() ?? page()?.service ?? { mode: 'builtin' as const });
  const isLoaded = () => !page.loading;
  const switching = createActions();

  const visible = createMemo(() =>
    SETTINGS_SECTIONS.filter(({ id }) => {
      // The built-in service brings its own vectors.
      if (id === 'knowledge') return service().mode === 'custom';
      return id !== 'update' || page()?.updateSupported;
    }),
  );
  const shown = () => SETTINGS_SECTIONS.find(({ id }) => id === activeSettingsSection())!;
  createEffect(() => {
    if (isLoaded() && !visible().includes(shown())) setActiveSettingsSection(visible()[0]!.id);
  });

  const switchMode = (mode: AiServiceMode) =>
    switching.run('switch AI service mode', async () => setSwitched(await desktopAPI.builtin.setMode(mode)));

  return (
    <div class="settings-page">
      <SettingsRail sections={visible()} />
      <main class="settings-main">
        <Show when={isLoaded()}>
          <div class="settings-content" classList={{ wide: shown().wide }}>
            <header class="settings-head">
              <h1>{shown().label}</h1>
              <Show when={shown().hint}>
                <p>{shown().hint}</p>
              </Show>
            </header>
            <Switch>
              <Match when={shown().id === 'ai_service'}>
                <AiServiceSection
                  service={service()}
                  switching={switching.busy}
                  error={switching.error || page.error}
                  onSwitch={switchMode}
                />
              </Match>
              <Match when={shown().id === 'voice'}>
                <TtsSettings mode={service().mode} />
              </Match>
              <Match when={shown().id === 'knowledge'}>
                <EmbeddingSettings />
              </Match>
              <Match when={shown().id === 'agents'}>
                <AgentsEditor />
              </Match>
              <Match when={shown().id === 'prompts'}>
                <PromptsManager />
              </Match>
              <Match when={shown().id === 'data'}>
                <DataSection />
              </Match>
              <Match when={shown().id === 'update'}>
                <UpdatePanel />
              </Match>
            </Switch>
          </div>
        </Show>
      </main>
    </div>
  );
}

/** The stored mode, since the service's own status may wait for the network. */
async function loadPage(): Promise<{ service: AiServiceState; updateSupported: boolean }> {
  const [mode, update] = await Promise.all([readSetting('ai_service_mode'), desktopAPI.update.status()]);
  return { service: { mode: mode === 'custom' ? 'custom' : 'builtin' }, updateSupported: update.supported };
}

function SettingsRail(props: { sections: SettingsSection[] }) {
  const [searchText, setSearchText] = createSignal('');
  const groups = createMemo(() => searchSections(props.sections, searchText()));

  const leave = () => {
    const page = activeWorkspace() ? 'editor' : 'list';
    openPage(page);
  };

  return (
    <nav class="settings-rail">
      <button type="button" class="settings-back" onClick={leave}>
        <ArrowLeft size={16} />
        {activeWorkspace() ? '回到当前导图' : '回到导图列表'}
      </button>
      <label class="settings-search search-field">
        <Search size={15} />
        <input
          class="form-input"
          placeholder="搜索设置"
          spellcheck={false}
          value={searchText()}
          onInput={(event) => setSearchText(event.currentTarget.value)}
        />
        <Show when={searchText()}>
          <IconButton label="清空搜索" onClick={() => setSearchText('')}>
            <X size={14} />
          </IconButton>
        </Show>
      </label>
      <div class="settings-items">
        <For each={groups()} fallback={<p class="settings-none">没有匹配的设置</p>}>
          {(group) => (
            <>
              <h2>{group.name}</h2>
              <For each={group.sections}>{(section) => <RailItem section={section} />}</For>
            </>
          )}
        </For>
      </div>
    </nav>
  );
}

function RailItem(props: { section: SettingsSection }) {
  let item!: HTMLButtonElement;
  const isShown = () => props.section.id === activeSettingsSection();
  // On a phone the row is longer than the screen.
  createEffect(() => isShown() && item.scrollIntoView({ block: 'nearest', inline: 'nearest' }));
  return (
    <button
      ref={item}
      type="button"
      class="settings-item"
      classList={{ active: isShown() }}
      aria-current={isShown() ? 'page' : undefined}
      onClick={() => setActiveSettingsSection(props.section.id)}
    >
      <props.section.icon size={17} />
      {props.section.label}
    </button>
  );
}
