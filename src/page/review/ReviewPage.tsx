import './review.css';
import Layers from 'lucide-solid/icons/layers';
import RefreshCw from 'lucide-solid/icons/refresh-cw';
import Settings2 from 'lucide-solid/icons/settings-2';
import { createEffect, createSignal, on, onCleanup, onMount, Show } from 'solid-js';
import type { ReviewStats } from '../../shared/records/flashcard.ts';
import type { CanvasEngine } from '../canvas/engine/CanvasEngine.ts';
import { MindmapCanvas } from '../canvas/MindmapCanvas.tsx';
import { SidePanel } from '../panel/SidePanel.tsx';
import { Chip } from '../ui/Chip.tsx';
import { ErrorLine } from '../ui/ErrorLine.tsx';
import { IconButton } from '../ui/IconButton.tsx';
import { useNarrowScreen } from '../ui/narrowScreen.ts';
import { openPage } from '../ui/openPage.ts';
import { Tabs } from '../ui/Tabs.tsx';
import { createWorkspaceScope } from '../workspace/scope.ts';
import { CardReview } from './CardReview.tsx';
import { createCardRound, type ReviewedNode } from './cardRound.ts';
import { Forecast } from './Forecast.tsx';
import { createReviewMap } from './reviewMap.ts';
import { SyncNavigator } from './SyncNavigator.tsx';
import { createSyncedChanges } from './syncedChanges.ts';

/** What the map keeps free at an edge without a panel. */
const EDGE = 12;

/** A map with what is due in a panel over it: as the learner goes from one to the next, the map follows. */
export function ReviewPage(props: { node: ReviewedNode | null }) {
  const scope = createWorkspaceScope();
  // No key may delete what is being learned.
  const canvasScope = { ...scope, edits: { ...scope.edits, deleteSelected: async () => {} } };
  const [collapsed, setCollapsed] = createSignal(false);
  const [rightInset, setRightInset] = createSignal(EDGE);
  const [engine, setEngine] = createSignal<CanvasEngine>();
  const isNarrow = useNarrowScreen();
  const map = createReviewMap(scope, engine);
  const synced = createSyncedChanges(scope, map);
  const round = createCardRound(props.node, (card) =>
    card.mindmap_id === null ? Promise.resolve(false) : map.show(card.mindmap_id, card.node_id),
  );

  async function followCard(): Promise<void> {
    const card = round.current();
    if (!card?.mindmap_id) return;
    const wasShown = map.shownMapId() === card.mindmap_id;
    const isFound = await map.show(card.mindmap_id, card.node_id);
    // Without a node to look at, the map begins with what the review has changed on it.
    if (isFound === false && !wasShown) synced.focus(0);
  }
  createEffect(on(() => round.current()?.id, followCard));

  function attachEngine(ready: CanvasEngine): void {
    setEngine(ready);
    scope.attachCanvas(ready);
  }

  /** On a phone the panel covers all: the map is laid out for the time when it is folded. */
  const coveredRight = () => (isNarrow() ? EDGE : rightInset());
  createEffect(() => engine()?.setCoveredSides(EDGE, coveredRight()));

  onMount(() => {
    scope.setForeground(true);
    void round.load();
  });
  onCleanup(() => {
    scope.setForeground(false);
    scope.attachCanvas(null);
  });

  return (
    <main class="review-page" style={{ '--right-inset': `${coveredRight()}px` }}>
      <MindmapCanvas ws={canvasScope} onEngineReady={attachEngine} />
      <Show when={map.error()}>
        <div class="review-map-error floating">
          <ErrorLine text={map.error()} />
        </div>
      </Show>
      <SyncNavigator of={synced} />
      <SidePanel
        name="闪卡复习"
        tabTitle="展开闪卡复习"
        icon={Layers}
        activity="flashcards"
        edge="right"
        settingKey="panel_review_flash"
        minW={320}
        minH={260}
        width={400}
        collapsed={collapsed()}
        onCollapsedChange={setCollapsed}
        onInsetChange={setRightInset}
        class="review-panel"
      >
        <header>
          <Tabs
            label="复习"
            tabs={[{ id: 'card', label: '闪卡复习', title: '到期的闪卡', count: round.stats()?.due ?? 0 }]}
            value="card"
            onChoose={() => {}}
          />
          <IconButton label="闪卡管理：查看全部闪卡，多选后批量删除" onClick={() => openPage('flashcards')}>
            <Settings2 size={16} />
          </IconButton>
          <IconButton label="刷新" disabled={round.loading()} onClick={round.load}>
            <RefreshCw size={16} />
          </IconButton>
        </header>
        <div class="review-body">
          <Show when={round.node()} fallback={<DueOverview stats={round.stats()} />}>
            {(node) => (
              <div class="review-stats">
                <Chip>
                  {round.cards().length} 张 · {node().title}
                </Chip>
                <button type="button" class="btn btn-small" onClick={round.showAllDue}>
                  看全部到期
                </button>
              </div>
            )}
          </Show>
          <ErrorLine text={round.error()} />
          <Show when={!round.loading()}>
            <CardReview round={round} />
          </Show>
        </div>
      </SidePanel>
    </main>
  );
}

function DueOverview(props: { stats?: ReviewStats }) {
  return (
    <Show when={props.stats}>
      {(stats) => (
        <>
          <div class="review-stats">
            <Chip>{stats().due} 到期</Chip>
            <Chip>{stats().total} 在练卡片</Chip>
            <Show when={stats().uncollected > 0}>
              <Chip>{stats().uncollected} 等你收藏</Chip>
            </Show>
          </div>
          <Forecast days={stats().forecast} />
        </>
      )}
    </Show>
  );
}
