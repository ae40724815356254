import './mapList.css';
import Plus from 'lucide-solid/icons/plus';
import Search from 'lucide-solid/icons/search';
import { createEffect, createMemo, createSignal, For, on, Show } from 'solid-js';
import type { Mindmap } from '../../shared/records/mindmap.ts';
import { type Actions, createActions } from '../ui/actions.ts';
import { keepWhileComposing } from '../ui/composing.ts';
import { ErrorLine } from '../ui/ErrorLine.tsx';
import { createHostData } from '../ui/hostData.ts';
import { MindmapIcon } from '../ui/MindmapIcon.tsx';
import { onDemand } from '../ui/onDemand.tsx';
import { Tabs } from '../ui/Tabs.tsx';
import { createTitledMap } from '../workspace/newMap.ts';
import { closeWorkspace, workspaces } from '../workspace/registry.ts';
import { MapCard } from './MapCard.tsx';
import { navigateTo, wasPageShown } from './navigation.ts';

const ExamDialog = onDemand(async () => (await import('../planner/exam/ExamDialog.tsx')).ExamDialog);
const InsightDialog = onDemand(
  async () => (await import('../planner/insight/InsightDialog.tsx')).InsightDialog,
);

/** Only the first visit may go straight on to a map, and not once somebody has gone to a page. */
let visited = false;

export function MindmapListPage(props: { onSelect: (mindmap: Mindmap) => void }) {
  const maps = createHostData('mindmaps', () => desktopAPI.db.listMindmaps(), {
    on: [desktopAPI.onMindmapListChanged],
    say: (reason) => `思维导图没有读出来：${reason}`,
  });
  const insights = createHostData('mindmap insights', () => desktopAPI.insight.summaries(), {
    // On a large file they take a while: the list goes first.
    of: () => maps() !== undefined,
    on: [desktopAPI.onReviewChanged],
  });
  const insightOf = createMemo(() => {
    const withPoints = insights()?.filter(({ nodes }) => nodes > 0);
    return new Map(withPoints?.map((summary) => [summary.mindmap_id, summary]));
  });
  const [openDialog, setOpenDialog] = createSignal<{ name: 'insight' | 'exam'; map: Mindmap } | null>(null);
  const dialogMap = (name: 'insight' | 'exam') => (openDialog()?.name === name ? openDialog()!.map : null);
  const creating = createActions();
  const deleting = createActions();
  const [searchText, setSearchText] = createSignal('');
  const [archiveShown, setArchiveShown] = createSignal(false);

  const archived = createMemo(() => maps()?.filter((map) => map.archived === 1) ?? []);
  const current = createMemo(() => maps()?.filter((map) => map.archived !== 1) ?? []);
  const onArchive = () => archiveShown() && archived().length > 0;
  const found = createMemo(() => {
    const text = searchText().trim().toLowerCase();
    return (onArchive() ? archived() : current()).filter(
      ({ title, description }) =>
        title.toLowerCase().includes(text) || description.toLowerCase().includes(text),
    );
  });

  const remove = (map: Mindmap) =>
    deleting.run('delete mindmap', async () => {
      await desktopAPI.db.deleteMindmap(map.id);
      closeWorkspace(map.id);
      await maps.reload();
    });

  const openExam = (mindmapId: number) => {
    const map = maps()?.find(({ id }) => id === mindmapId);
    if (map) setOpenDialog({ name: 'exam', map });
  };
  const closeDialog = () => {
    setOpenDialog(null);
    void insights.reload();
  };

  let goesOn = !visited;
  visited = true;
  createEffect(
    on(maps, (list) => {
      if (!list) return;
      const latest = current()[0];
      if (goesOn && !wasPageShown() && workspaces().length === 0 && latest) props.onSelect(latest);
      goesOn = false;
    }),
  );

  return (
    <main class="page mindmap-list-page">
      <h1>我的思维导图</h1>
      <p class="mlp-subtitle">
        {onArchive()
          ? '这些图已经复盘归档过，闪卡跟着搬到了整理出的新图上；点开还能继续看内容'
          : '选择一个思维导图开始编辑，或创建新的导图'}
      </p>
      <div class="mlp-actions">
        <label class="search-field">
          <Search size={16} />
          <input
            class="form-input"
            placeholder="搜索标题或描述..."
            value={searchText()}
            onInput={(event) => setSearchText(event.currentTarget.value)}
          />
        </label>
        <CreateRow
          creating={creating}
          onCreated={async (map) => {
            await maps.reload();
            props.onSelect(map);
          }}
        />
      </div>
      <ErrorLine text={creating.error || deleting.error || maps.error} />
      <Show when={archived().length > 0}>
        <Tabs
          class="mlp-tabs"
          label="思维导图"
          tabs={[
            { id: 'current', label: '全部', count: current().length },
            { id: 'archive', label: '归档', count: archived().length },
          ]}
          value={onArchive() ? 'archive' : 'current'}
          onChoose={(tab) => setArchiveShown(tab === 'archive')}
        />
      </Show>
      <Show when={maps()}>
        <Show
          when={found().length > 0}
          fallback={
            <div class="empty-state">
              <MindmapIcon size={32} />
              <Show when={!searchText().trim()} fallback="没有找到匹配的思维导图">
                暂无思维导图，创建一个吧
                <button type="button" class="btn" onClick={() => navigateTo('knowledge-base')}>
                  或者上传一本书来学
                </button>
              </Show>
            </div>
          }
        >
          <div class="mlp-colhead">
            <span>名称</span>
            <span>练稳</span>
            <span>待补卡</span>
            <span>可考试</span>
            <span>更新于</span>
            <span />
          </div>
          <div class="mlp-cards sheet">
            <For each={found()}>
              {(map) => (
                <MapCard
                  map={map}
                  insight={insightOf().get(map.id)}
                  onSelect={() => props.onSelect(map)}
                  onInsight={() => setOpenDialog({ name: 'insight', map })}
                  onExam={() => setOpenDialog({ name: 'exam', map })}
                  onDelete={() => remove(map)}
                />
              )}
            </For>
          </div>
        </Show>
      </Show>
      <Show when={dialogMap('insight')}>
        {(map) => (
          <InsightDialog
            mindmapId={map().id}
            mindmapTitle={map().title}
            onExam={openExam}
            onClose={closeDialog}
          />
        )}
      </Show>
      <Show when={dialogMap('exam')}>
        {(map) => <ExamDialog mindmapId={map().id} mindmapTitle={map().title} onClose={closeDialog} />}
      </Show>
    </main>
  );
}

interface CreateRowProps {
  creating: Actions;
  onCreated: (map: Mindmap) => Promise<void>;
}

function CreateRow(props: CreateRowProps) {
  const [title, setTitle] = createSignal('');

  const create = (event: Event) => {
    event.preventDefault();
    const name = title().trim();
    if (!name) return;
    void props.creating.run('create mindmap', async () => {
      const map = await createTitledMap(name);
      setTitle('');
      await props.onCreated(map);
    });
  };

  return (
    <form class="mlp-create" onSubmit={create} onKeyDown={keepWhileComposing}>
      <input
        class="form-input"
        placeholder="新建思维导图标题"
        value={title()}
        onInput={(event) => setTitle(event.currentTarget.value)}
      />
      <button type="submit" class="btn btn-primary" disabled={props.creating.busy || !title().trim()}>
        <Plus size={16} />
        {props.creating.busy ? '创建中...' : '创建'}
      </button>
    </form>
  );
}
