import './settings.css';
import ArrowLeft from 'lucide-solid/icons/arrow-left';
import Search from 'lucide-solid/icons/search';
import X from 'lucide-solid/icons/x';
import { createEffect, createMemo, createSignal, For, Match, onMount, Show, Switch } from 'solid-js';
import type { AiServiceMode } from '../../shared/records/builtin.ts';
import { IconButton } from '../ui/IconButton.tsx';
import { cleanChannelError } from '../ui/text.ts';
import { activeWorkspace } from '../workspace/registry.ts';
import { AiServiceSection, type AiServiceState } from './AiServiceSection.tsx';
import { DataSection } from './backup/DataSection.tsx';
import { PromptsManager } from './prompts/PromptsManager.tsx';
import {
  activeSettingsSection,
  SETTINGS_SECTIONS,
  type SettingsSection,
  searchSections,
  setActiveSettingsSection,
} from './sections.ts';
import { UpdatePanel } from './UpdatePanel.tsx';

/** The rail of sections at the left, the chosen section beside it. */
export function SettingsPage() {
  const [service, setService] = createSignal<AiServiceState>({ mode: 'builtin' });
  const [switchingMode, setSwitchingMode] = createSignal(false);
  const [modeError, setModeError] = createSignal('');
  const [updateSupported, setUpdateSupported] = createSignal(false);
  const [loaded, setLoaded] = createSignal(false);

  const visible = createMemo(() =>
    SETTINGS_SECTIONS.filter(({ id }) => id !== 'update' || updateSupported()),
  );
  const shown = () => SETTINGS_SECTIONS.find(({ id }) => id === activeSettingsSection())!;
  createEffect(() => {
    if (loaded() && !visible().includes(shown())) setActiveSettingsSection(visible()[0]!.id);
  });

  onMount(async () => {
    try {
      // The stored mode, since the service's own status may wait for the network.
      const [mode, update] = await Promise.all([
        desktopAPI.settings.getSetting('ai_service_mode'),
        desktopAPI.update.status(),
      ]);
      setService({ mode: mode === 'custom' ? 'custom' : 'builtin' });
      setUpdateSupported(update.supported);
    } catch (error) {
      console.error('Failed to load AI service mode:', error);
      setModeError(cleanChannelError(error));
    }
    setLoaded(true);
  });

  const switchMode = async (mode: AiServiceMode) => {
    if (switchingMode()) return;
    setSwitchingMode(true);
    setModeError('');
    try {
      setService(await desktopAPI.builtin.setMode(mode));
    } catch (error) {
      console.error('Failed to switch AI service mode:', error);
      setModeError(cleanChannelError(error));
    }
    setSwitchingMode(false);
  };

  return (
    <div class="settings-page">
      <SettingsRail sections={visible()} />
      <main class="settings-main">
        <Show when={loaded()}>
          <div class="settings-content" classList={{ wide: shown().wide }}>
            <header class="settings-head">
              <h1>{shown().label}</h1>
              <p>{shown().hint}</p>
            </header>
            <Switch>
              <Match when={shown().id === 'ai_service'}>
                <AiServiceSection
                  service={service()}
                  switching={switchingMode()}
                  error={modeError()}
                  onSwitch={switchMode}
                />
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

function SettingsRail(props: { sections: SettingsSection[] }) {
  const [searchText, setSearchText] = createSignal('');
  const groups = createMemo(() => searchSections(props.sections, searchText()));

  const leave = () => {
    const page = activeWorkspace() ? 'editor' : 'list';
    window.dispatchEvent(new CustomEvent('navigate-page', { detail: { page } }));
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
