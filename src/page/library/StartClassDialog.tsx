import { createSignal, For, Match, Show, Switch } from 'solid-js';
import type { KnowledgeBase } from '../../shared/records/knowledge.ts';
import type { Mindmap } from '../../shared/records/mindmap.ts';
import { beginClass } from '../classroom/classActions.ts';
import { readCourse, taughtBaseKey } from '../classroom/courseList.ts';
import { taughtMaps } from '../classroom/heldClasses.ts';
import { useLearningSession } from '../classroom/learningSession.ts';
import { createActions } from '../ui/actions.ts';
import { keepWhileComposing } from '../ui/composing.ts';
import { ErrorLine } from '../ui/ErrorLine.tsx';
import { createHostData } from '../ui/hostData.ts';
import { Modal } from '../ui/Modal.tsx';
import { saveSetting } from '../ui/pageSettings.ts';
import { Tabs } from '../ui/Tabs.tsx';
import { TextField } from '../ui/TextField.tsx';
import { createTitledMap } from '../workspace/newMap.ts';
import { openWorkspace } from '../workspace/registry.ts';

interface StartClassDialogProps {
  base: KnowledgeBase;
  onClose: () => void;
  /** The class begins on this map, which is open. */
  onStarted: (map: Mindmap) => void;
}

/** Asks on which map a knowledge base is to be learned. */
export function StartClassDialog(props: StartClassDialogProps) {
  const maps = createHostData('mindmaps', () => mapsFor(props.base.id), {
    on: [desktopAPI.onMindmapListChanged],
  });
  const current = () => maps()?.all ?? [];
  const [chosenTab, setTab] = createSignal<'select' | 'create'>();
  /** A course that was taught nowhere yet gets a map of its own. */
  const tab = () => chosenTab() ?? (maps()?.wasTaught === false ? 'create' : 'select');
  const [chosenId, setChosenId] = createSignal<number | null>(null);
  const chosen = () => current().find(({ id }) => id === chosenId()) ?? current()[0];
  const [title, setTitle] = createSignal(props.base.name);
  const starting = createActions();
  /** What a start that failed has made already: the next one uses it. */
  let made: { title: string; map: Mindmap } | undefined;

  const newMap = async (name: string) => {
    if (made?.title !== name) made = { title: name, map: await createTitledMap(name) };
    return made.map;
  };
  const canStart = () => (tab() === 'select' ? chosen() !== undefined : title().trim() !== '');
  const start = (event: Event) => {
    event.preventDefault();
    if (!canStart()) return;
    void starting.run('start learning', async () => {
      const map = tab() === 'select' ? chosen()! : await newMap(title().trim());
      await saveSetting(taughtBaseKey(map.id), props.base.id);
      // The tutor takes up to a minute to prepare: the panel beside the map tells how far he is.
      void beginClass(useLearningSession(openWorkspace(map).scope), props.base.id, map.id);
      props.onStarted(map);
    });
  };

  return (
    <Modal
      title={`开始「${props.base.name}」学习`}
      class="start-class"
      onClose={props.onClose}
      footer={
        <>
          <button type="button" class="btn" onClick={() => props.onClose()}>
            取消
          </button>
          <button
            type="submit"
            form="start-class"
            class="btn btn-primary"
            disabled={starting.busy || !canStart()}
          >
            {starting.busy ? '启动中...' : '开始上课'}
          </button>
        </>
      }
    >
      <Tabs
        label="上课的导图"
        tabs={[
          { id: 'select', label: '选择导图' },
          { id: 'create', label: '新建导图' },
        ]}
        value={tab()}
        onChoose={setTab}
      />
      <form id="start-class" onSubmit={start} onKeyDown={keepWhileComposing}>
        <Switch>
          <Match when={tab() === 'create'}>
            <TextField
              label="新建思维导图标题"
              placeholder="输入标题"
              ref={(field) => queueMicrotask(() => field.select())}
              value={title()}
              onText={setTitle}
            />
          </Match>
          <Match when={maps()}>
            <label class="form-group">
              <span>选择思维导图</span>
              <Show when={current().length > 0} fallback="暂无思维导图，请切换到“新建导图”">
                <select
                  class="form-input"
                  onChange={({ currentTarget }) => setChosenId(Number(currentTarget.value))}
                >
                  <For each={current()}>
                    {(map) => (
                      <option value={map.id} selected={map === chosen()}>
                        {map.title}
                      </option>
                    )}
                  </For>
                </select>
              </Show>
            </label>
          </Match>
        </Switch>
      </form>
      <ErrorLine text={starting.error || maps.error} />
    </Modal>
  );
}

/** Those on which the base was taught come first, the last one before all others. */
async function mapsFor(kbId: number): Promise<{ all: Mindmap[]; wasTaught: boolean }> {
  const [maps, { classes }] = await Promise.all([desktopAPI.db.listMindmaps(), readCourse(kbId)]);
  const taught = taughtMaps(classes);
  const rank = ({ id }: Mindmap) => (taught.includes(id) ? taught.indexOf(id) : taught.length);
  const all = maps.filter(({ archived }) => archived !== 1).toSorted((a, b) => rank(a) - rank(b));
  return { all, wasTaught: all.some(({ id }) => taught.includes(id)) };
}
