import './review.css';
import Layers from 'lucide-solid/icons/layers';
import RefreshCw from 'lucide-solid/icons/refresh-cw';
import Settings2 from 'lucide-solid/icons/settings-2';
import { createEffect, createMemo, createSignal, on, onCleanup, onMount, Show } from 'solid-js';
import type { ReviewCard, ReviewStats } from '../../shared/records/flashcard.ts';
import type { RecallStats } from '../../shared/records/recall.ts';
import type { CanvasEngine } from '../canvas/engine/CanvasEngine.ts';
import { MindmapCanvas } from '../canvas/MindmapCanvas.tsx';
import { SidePanel } from '../panel/SidePanel.tsx';
import { RecallPanel } from '../talks/recall/RecallPanel.tsx';
import { useRecall } from '../talks/recall/recall.ts';
import { closeOnBack } from '../ui/backButton.ts';
import { Chip } from '../ui/Chip.tsx';
import { ErrorLine } from '../ui/ErrorLine.tsx';
import type { HostData } from '../ui/hostData.ts';
import { IconButton } from '../ui/IconButton.tsx';
import { usePhone } from '../ui/narrowScreen.ts';
import { openPage } from '../ui/openPage.ts';
import { Tabs } from '../ui/Tabs.tsx';
import { createWorkspaceScope } from '../workspace/scope.ts';
import { CardReview } from './CardReview.tsx';
import { type CardRound, createCardRound, type ReviewedNode } from './cardRound.ts';
import { Forecast } from './Forecast.tsx';
import { NodeReview } from './NodeReview.tsx';
import { createNodeRound } from './nodeRound.ts';
import { QuestionPanel } from './QuestionPanel.tsx';
import type { ReviewSubject } from './questions.ts';
import { createReviewMap } from './reviewMap.ts';
import { SyncNavigator } from './SyncNavigator.tsx';
import { createSyncedChanges } from './syncedChanges.ts';

/** What the map keeps free at an edge without a panel. */
const EDGE = 12;
/** From here on an open card has room between the two panels. */
const BOTH_PANELS_WIDTH = 1200;

type Mode = 'node' | 'card';

interface ReviewPageProps {
  node: ReviewedNode | null;
  cardStats: HostData<ReviewStats>;
  recallStats: HostData<RecallStats>;
}

/** A map with what is due in a panel over it: as the learner goes from one to the next, the map follows. */
export function ReviewPage(props: ReviewPageProps) {
  const scope = createWorkspaceScope();
  const recall = useRecall(scope);
  // No key may delete what is being learned.
  const canvasScope = { ...scope, recall, edits: { ...scope.edits, deleteSelected: async () => {} } };
  const openedAt = Date.now();
  const isPhone = usePhone();
  const [mode, setMode] = createSignal<Mode>(props.node ? 'card' : 'node');
  const [collapsed, setCollapsed] = createSignal(false);
  /** A narrow screen has room for one panel: this one waits for the other. */
  const isFolded = () => collapsed() || (isPhone() && scope.leftPanel() !== null);
  const fold = (folded: boolean) => {
    if (isPhone()) scope.openLeftPanel(null);
    setCollapsed(folded);
  };
  /** For a learner who wants to look at the map. */
  const uncoverMap = () => isPhone() && fold(true);
  closeOnBack(
    () => scope.openLeftPanel(null),
    () => isPhone() && scope.leftPanel() !== null,
  );
  const [leftInset, setLeftInset] = createSignal(EDGE);
  const [rightInset, setRightInset] = createSignal(EDGE);
  const [engine, setEngine] = createSignal<CanvasEngine>();
  const map = createReviewMap(scope, engine);
  const synced = createSyncedChanges(scope, map);
  const nodes = createNodeRound(props.recallStats);
  const openSource = async (card: ReviewCard) => {
    const isFound = card.mindmap_id !== null && (await map.show(card.mindmap_id, card.node_id));
    if (isFound) uncoverMap();
    return isFound;
  };
  const cards = createCardRound(props.node, openSource, props.cardStats);
  const load = () => Promise.all([nodes.load(), cards.load()]);

  const subject = (): ReviewSubject | null => {
    if (mode() === 'node') {
      const item = nodes.loading() ? undefined : nodes.current();
      return item
        ? { kind: 'node', id: item.node_id, title: nodes.title(), mindmapId: item.mindmap_id }
        : null;
    }
    const card = cards.loading() ? undefined : cards.current();
    if (!card) return null;
    const { id, front: title, mindmap_id: mindmapId } = card;
    return { kind: 'card', id, title, chosen: cards.answer()?.selected, mindmapId };
  };

  const isRecalling = () =>
    recall.currentId() !== null && recall.currentId() === String(nodes.current()?.node_id);

  function showNode(bring = (key: string) => recall.show(key, nodes.grade() !== undefined)): void {
    const item = nodes.current();
    if (item) void map.show(item.mindmap_id, item.node_id, bring);
  }

  /** The node of a card gives its answer away: it is covered until the learner has answered, or opened it by himself. */
  const isCardOpen = () => cards.answer() !== undefined || cards.isPeeked();

  async function showCard(): Promise<void> {
    const card = cards.current();
    if (!card) return recall.exit();
    const wasShown = map.shownMapId() === card.mindmap_id;
    const bring = isCardOpen() ? map.openCard : map.coverCard;
    const isFound = card.mindmap_id !== null && (await map.show(card.mindmap_id, card.node_id, bring));
    if (isFound !== false) return;
    map.closeCard();
    // Without a node to look at, the map begins with what the review has changed on it.
    if (!wasShown) synced.focus(0);
  }
  // A card that changes is still the same: the learner stays where he has moved the map.
  const cardId = createMemo(() => cards.current()?.id);
  createEffect(on([mode, cardId, createMemo(isCardOpen)], () => mode() === 'card' && void showCard()));
  createEffect(
    on([mode, () => nodes.current()?.node_id, isRecalling], () => {
      if (mode() === 'node' && !isRecalling()) showNode();
    }),
  );
  createEffect(on(recall.grade, (grade) => grade && nodes.keep(grade)));

  function attachEngine(ready: CanvasEngine): void {
    setEngine(ready);
    scope.attachCanvas(ready);
    recall.attachEngine(ready);
  }

  /** On a phone a panel covers all: the map is laid out for the time when it is folded. */
  const coveredLeft = () => (scope.leftPanel() === null || isPhone() ? EDGE : leftInset());
  const coveredRight = () => (isPhone() ? EDGE : rightInset());
  createEffect(() => engine()?.setCoveredSides(coveredLeft(), coveredRight()));

  onMount(() => {
    scope.setForeground(true);
    if (window.innerWidth >= BOTH_PANELS_WIDTH) scope.openLeftPanel('questions');
    void load().then(() => {
      // A newcomer has cards before he has recalled anything.
      if (nodes.stats()?.due === 0 && cards.stats()?.due) setMode('card');
    });
  });
  onCleanup(() => {
    scope.setForeground(false);
    recall.attachEngine(null);
    scope.attachCanvas(null);
  });

  return (
    <main
      class="review-page"
      style={{ '--left-inset': `${coveredLeft()}px`, '--right-inset': `${coveredRight()}px` }}
    >
      <h1 class="only-heard">复习</h1>
      <MindmapCanvas ws={canvasScope} onEngineReady={attachEngine} />
      <Show when={map.error()}>
        <div class="review-map-error floating">
          <ErrorLine text={map.error()} />
        </div>
      </Show>
      <SyncNavigator of={synced} />
      <QuestionPanel scope={scope} subject={subject()} openedAt={openedAt} onInsetChange={setLeftInset} />
      {/* The name of the tab above it is long. */}
      <RecallPanel ws={scope} tabPlace={1.3} onInsetChange={setLeftInset} />
      <SidePanel
        name={mode() === 'node' ? '节点复习' : '闪卡复习'}
        tabTitle={mode() === 'node' ? '展开节点复习' : '展开闪卡复习'}
        icon={Layers}
        activity="flashcards"
        edge="right"
        settingKey="panel_review_flash"
        minW={320}
        minH={260}
        width={400}
        collapsed={isFolded()}
        onCollapsedChange={fold}
        onInsetChange={setRightInset}
        class="review-panel"
      >
        <header>
          <Tabs
            label="复习"
            tabs={[
              {
                id: 'node',
                label: '节点复习',
                title: '回想排期已到的知识点',
                count: nodes.stats()?.due ?? 0,
              },
              { id: 'card', label: '闪卡复习', title: '到期的闪卡', count: cards.stats()?.due ?? 0 },
            ]}
            value={mode()}
            onChoose={setMode}
          />
          <Show when={mode() === 'card'}>
            <IconButton label="闪卡管理：查看全部闪卡，多选后批量删除" onClick={() => openPage('flashcards')}>
              <Settings2 size={16} />
            </IconButton>
          </Show>
          <IconButton label="刷新" disabled={nodes.loading() || cards.loading()} onClick={load}>
            <RefreshCw size={16} />
          </IconButton>
        </header>
        <div class="review-body">
          <Show
            when={mode() === 'node'}
            fallback={
              <>
                <CardOverview round={cards} />
                <ErrorLine text={cards.error()} />
                <Show when={!cards.loading()}>
                  <CardReview round={cards} />
                </Show>
              </>
            }
          >
            <Show when={nodes.stats()}>
              {(stats) => (
                <>
                  <div class="review-stats">
                    <Chip>{stats().due} 到期</Chip>
                    <Chip>{stats().total} 回想过的知识点</Chip>
                  </div>
                  <Forecast days={stats().forecast} />
                </>
              )}
            </Show>
            <ErrorLine text={nodes.error()} />
            <Show when={!nodes.loading()}>
              <NodeReview
                round={nodes}
                isRecalling={isRecalling() && recall.grade() === null}
                isTalkOpen={scope.leftPanel() === 'recall'}
                onStart={() => showNode((key) => void recall.start(key))}
                onLocate={() => {
                  showNode();
                  uncoverMap();
                }}
              />
            </Show>
          </Show>
        </div>
      </SidePanel>
    </main>
  );
}

function CardOverview(props: { round: CardRound }) {
  const { round } = props;
  return (
    <Show
      when={round.node()}
      fallback={
        <Show when={round.stats()}>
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
      }
    >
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
  );
}
