import './app.css';
import { type Component, createEffect, createMemo, createSignal, For, onMount, Show } from 'solid-js';
import { Dynamic } from 'solid-js/web';
import { MindmapEditorPage } from '../editor/MindmapEditorPage.tsx';
import { createRecallStats, createReviewStats } from '../review/reviewStats.ts';
import { onDemand } from '../ui/onDemand.tsx';
import type { PageName } from '../ui/openPage.ts';
import { readSetting, toggleTaskCenter, uiStore } from '../ui/pageSettings.ts';
import { watchMidnight } from '../ui/today.ts';
import { activeWorkspace, restoreOpenWorkspaces, workspaces } from '../workspace/registry.ts';
import { isTaskRunning } from '../workspace/runningTasks.ts';
import { subscribeTaskEvents } from '../workspace/taskEvents.ts';
import type { Workspace } from '../workspace/workspace.ts';
import { MindmapListPage } from './MindmapListPage.tsx';
import {
  currentPage,
  followNavigationEvents,
  navigateTo,
  openMapInEditor,
  resumeVisits,
  reviewedNode,
  showPage,
  wasPageShown,
} from './navigation.ts';
import { TaskCenterPanel } from './TaskCenterPanel.tsx';
import { TitleBar } from './TitleBar.tsx';

const KnowledgeBasePage = onDemand(
  async () => (await import('../library/KnowledgeBasePage.tsx')).KnowledgeBasePage,
);
const ReviewPage = onDemand(async () => (await import('../review/ReviewPage.tsx')).ReviewPage);
const FlashcardManagerPage = onDemand(
  async () => (await import('../flashcards/FlashcardManagerPage.tsx')).FlashcardManagerPage,
);
const GoalsPage = onDemand(async () => (await import('../planner/goals/GoalsPage.tsx')).GoalsPage);
const SettingsPage = onDemand(async () => (await import('../settings/SettingsPage.tsx')).SettingsPage);
const WelcomeWizard = onDemand(async () => (await import('./WelcomeWizard.tsx')).WelcomeWizard);

/** The whole page: the title bar, below it the wizard or the current page, and the task center above them. */
export function App() {
  const [ready, setReady] = createSignal(false);
  const [wizardShown, setWizardShown] = createSignal(false);
  /** The title bar and the page of the review show the same numbers. */
  const cardStats = createReviewStats();
  const recallStats = createRecallStats();

  /** The open maps stay behind the other pages, so the editor is none of these. */
  const pages: Record<PageName, Component | undefined> = {
    editor: undefined,
    list: () => <MindmapListPage onSelect={openMapInEditor} />,
    'knowledge-base': () => <KnowledgeBasePage onStartLearning={openMapInEditor} />,
    review: () => <ReviewPage node={reviewedNode()} cardStats={cardStats} recallStats={recallStats} />,
    flashcards: FlashcardManagerPage,
    goals: GoalsPage,
    settings: SettingsPage,
  };

  const showOpenMaps = () => activeWorkspace() && showPage('editor');
  const leaveWizard = () => {
    setWizardShown(false);
    showOpenMaps();
  };

  watchMidnight();
  onMount(async () => {
    subscribeTaskEvents();
    followNavigationEvents();
    resumeVisits();
    const [firstTime] = await Promise.all([needsWizard(), restoreOpenWorkspaces()]);
    setWizardShown(firstTime);
    // Whoever has gone to a page while the maps came stays there.
    if (!firstTime && !wasPageShown()) showOpenMaps();
    setReady(true);
  });

  // Another device may have deleted the last open map.
  createEffect(() => ready() && currentPage() === 'editor' && workspaces().length === 0 && showPage('list'));

  return (
    <>
      <TitleBar
        page={currentPage()}
        onNavigate={navigateTo}
        dueCards={cardStats()?.due ?? 0}
        duePoints={recallStats()?.due ?? 0}
        taskRunning={isTaskRunning()}
      />
      <Show when={ready()}>
        <Show when={!wizardShown()} fallback={<WelcomeWizard onComplete={leaveWizard} />}>
          <div class="workspace-stack" classList={{ hidden: currentPage() !== 'editor' }}>
            <For each={workspaces()}>{(workspace) => <MapLayer ws={workspace} />}</For>
          </div>
          <Dynamic component={pages[currentPage()]} />
        </Show>
      </Show>
      <Show when={uiStore.showNotification}>
        <TaskCenterPanel onClose={toggleTaskCenter} />
      </Show>
    </>
  );
}

/** Maps stay open for years, so each is built and read when it is first shown. From then on it stays behind the others. */
function MapLayer(props: { ws: Workspace }) {
  const isShown = () => currentPage() === 'editor' && props.ws.active();
  const wasShown = createMemo<boolean>((before) => before || isShown(), false);
  return (
    <Show when={wasShown()}>
      <div class="workspace-layer" classList={{ hidden: !props.ws.active() }}>
        <MindmapEditorPage ws={props.ws} />
      </div>
    </Show>
  );
}

/**
 * Only who brings a model provider of their own and has entered none has something to set up. The stored mode tells;
 * asking for the state of the built-in service would keep the page empty until its gateway has answered.
 */
async function needsWizard(): Promise<boolean> {
  try {
    const [done, mode] = await Promise.all([
      readSetting('firstTimeComplete'),
      readSetting('ai_service_mode'),
    ]);
    return !done && mode === 'custom' && (await desktopAPI.settings.getProviders()).length === 0;
  } catch (error) {
    console.error('Failed to check first-time status:', error);
    return false;
  }
}
