import { createSignal, For, Show } from 'solid-js';
import type { MapFillStatus } from '../../shared/records/flashcard.ts';
import { createActions } from '../ui/actions.ts';
import { ErrorLine } from '../ui/ErrorLine.tsx';
import { createHostData } from '../ui/hostData.ts';
import { usePoll } from '../ui/poll.ts';
import type { ManagedCards } from './managedCards.ts';

interface MapFillBarProps {
  cards: ManagedCards;
  onRunning: (running: boolean) => void;
}

/** Lets the AI write cards for the nodes of a map that have none. The work goes on when the page is left. */
export function MapFillBar(props: MapFillBarProps) {
  const maps = createHostData('mindmaps', () => desktopAPI.db.listMindmaps(), {
    say: (reason) => reason || '导图列表没取到，请再点一次',
  });
  const [mapId, setMapId] = createSignal<number | null>(null);
  const [run, setRun] = createSignal<MapFillStatus | null>(null);
  const [failure, setFailure] = createSignal('');
  const actions = createActions();
  /** Cards with a higher id are new. */
  let lastKnownId = 0;
  let isStopped = false;

  function note(status: MapFillStatus | null): void {
    const running = status?.running ?? false;
    if (running && !run()) lastKnownId = Math.max(0, ...props.cards.byId().keys());
    setRun(running ? status : null);
    props.onRunning(running);
  }

  /** Null when another map was chosen meanwhile, or the host is away. */
  async function readStatus(): Promise<MapFillStatus | null> {
    const asked = mapId()!;
    const status = await desktopAPI.coverage.fillStatus(asked).catch(() => null);
    return mapId() === asked ? status : null;
  }

  async function choose(id: number): Promise<void> {
    setMapId(id);
    isStopped = false;
    setFailure('');
    note(null);
    note(await readStatus());
  }

  function start(): void {
    props.cards.say('');
    setFailure('');
    isStopped = false;
    void actions.run(
      'fill mindmap with flashcards',
      async () => {
        const mindmap_id = mapId()!;
        await desktopAPI.coverage.fillMindmap(mindmap_id);
        note({ mindmap_id, running: true, done: 0, total: 0, cards: 0, error: '' });
      },
      (reason) => reason || '生成没开始，请再点一次',
    );
  }

  const abort = () =>
    actions.run(
      'stop filling',
      async () => {
        await desktopAPI.coverage.abortFill(mapId()!);
        isStopped = true;
      },
      (reason) => reason || '中止没生效，再点一次试试',
    );

  async function follow(): Promise<void> {
    const status = await readStatus();
    note(status);
    if (!status || status.running) return;
    await props.cards.reload();
    const made = [...props.cards.byId().keys()].filter((id) => id > lastKnownId).length;
    setFailure(status.error);
    if (made > 0) props.cards.say(`已生成 ${made} 张闪卡，点每行右边的「收藏」才排进复习。`);
    else if (isStopped) props.cards.say('已经中止，还没有出成卡。');
    else if (!status.error)
      props.cards.say('这张图没有新的闪卡：知识点要么已经出过卡，要么还没有可出题的内容。');
  }
  usePoll(2000, follow, run);

  return (
    <section class="map-fill well">
      <select
        class="form-input"
        aria-label="导图"
        onChange={(event) => choose(Number(event.currentTarget.value))}
      >
        <option value="" disabled selected>
          选择导图…
        </option>
        <For each={maps()?.filter(({ archived }) => archived !== 1)}>
          {({ id, title }) => <option value={id}>{title}</option>}
        </For>
      </select>
      <Show
        when={run()}
        fallback={
          <button
            type="button"
            class="btn btn-primary"
            disabled={mapId() === null || actions.busy}
            onClick={start}
          >
            开始生成
          </button>
        }
      >
        <button type="button" class="btn" disabled={actions.busy} onClick={abort}>
          中止
        </button>
      </Show>
      <p>
        {run()
          ? `正在出卡，已生成 ${run()!.cards} 张`
          : '给这张图上还没有闪卡的知识点出题；出好的卡先放着，点「收藏」才排进复习。'}
      </p>
      <ErrorLine text={failure() || actions.error || maps.error} />
    </section>
  );
}
