import './insight.css';
import { createMemo, createSignal, For, Show } from 'solid-js';
import type { MapInsight, NodeInsight } from '../../../shared/records/insight.ts';
import { createActions } from '../../ui/actions.ts';
import { ErrorLine } from '../../ui/ErrorLine.tsx';
import { createHostData } from '../../ui/hostData.ts';
import { Modal } from '../../ui/Modal.tsx';
import { openPage } from '../../ui/openPage.ts';
import { usePoll } from '../../ui/poll.ts';
import { Readings } from '../../ui/Readings.tsx';
import { InsightGroup } from './InsightGroup.tsx';
import { countHeld, groupOf, INSIGHT_GROUPS } from './labels.ts';
import { MasteryBar } from './MasteryBar.tsx';

interface InsightDialogProps {
  mindmapId: number;
  mindmapTitle: string;
  onExam: (mindmapId: number) => void;
  onClose: () => void;
}

/** What do I master? Every knowledge point of a map, with the next useful step for it. */
export function InsightDialog(props: InsightDialogProps) {
  const insight = createHostData('mastery insights', () => desktopAPI.insight.list(props.mindmapId), {
    on: [desktopAPI.onReviewChanged],
  });
  const actions = createActions();
  const marks = createActions();
  const [pending, setPending] = createSignal<number | null>(null);
  const [notice, setNotice] = createSignal('');
  const [isFilling, setFilling] = createSignal(false);

  const run = async (what: string, nodeId: number, work: () => Promise<void>) => {
    if (actions.busy) return;
    setPending(nodeId);
    setNotice('');
    marks.clearError();
    await actions.run(what, work);
    setPending(null);
  };

  const act = (point: NodeInsight) => {
    const { node_id: id, title, next } = point;
    // Nothing can be read from the props of a dialog that is closed.
    const { mindmapId, onExam } = props;
    if (next === 'review') {
      props.onClose();
      openPage('review', { id, title });
    } else if (next === 'exam') {
      props.onClose();
      onExam(mindmapId);
    } else if (next === 'check_gaps') {
      void run('check exam points', id, async () => {
        await desktopAPI.coverage.evaluate(id);
        await insight.reload();
      });
    } else void run('add flashcards', id, () => addCards(point));
  };

  const addCards = async ({ node_id, title }: NodeInsight) => {
    const { cards, gaps } = await desktopAPI.coverage.fillGaps(node_id, true);
    if (cards.length === 0) {
      setNotice(gaps > 0 ? `《${title}》这次没出成能用的卡，再试一次` : `《${title}》没有需要补的角度`);
    }
    await insight.reload();
  };

  const fillMap = () =>
    run('fill the map with flashcards', 0, async () => {
      await desktopAPI.coverage.fillMindmap(props.mindmapId, true);
      setFilling(true);
    });
  // New cards tell of themselves. A failure doesn't, nor do points that need none.
  const followFill = async () => {
    const { running, error } = await desktopAPI.coverage.fillStatus(props.mindmapId);
    if (running) return;
    await insight.reload();
    const left = insight()?.nodes.filter(({ card_level }) => card_level === 'none') ?? [];
    const needNone = left.length > 0 && left.every(({ coverage }) => coverage?.missing === 0);
    setNotice(error || (needNone ? `还没有卡的 ${left.length} 个点没有需要补的角度` : ''));
    setFilling(false);
  };
  usePoll(2000, followFill, isFilling);

  const mark = (point: NodeInsight) =>
    marks.run('mark a knowledge point', async () => {
      setNotice('');
      actions.clearError();
      await desktopAPI.insight.setNoCards(point.node_id, !point.no_cards);
      await insight.reload();
    });

  const pointsWith = (isInGroup: (point: NodeInsight) => boolean) =>
    createMemo(() => insight()?.nodes.filter(isInGroup) ?? []);
  const exempted = pointsWith(({ no_cards }) => no_cards);
  // Made once: a group that comes anew folds up, and the list jumps.
  const groups = INSIGHT_GROUPS.map(({ group, ...texts }) => ({
    ...texts,
    points: pointsWith((point) => groupOf(point) === group && !point.no_cards),
  }));

  return (
    <Modal
      title={`掌握情况 · ${props.mindmapTitle}`}
      class="insight-dialog modal-whole"
      onClose={props.onClose}
    >
      <Show when={insight.loading}>
        <p>正在读这张图上的知识点…</p>
      </Show>
      <Show when={insight()}>
        {(shown) => (
          <>
            <Summary of={shown()} />
            <MasteryBar points={shown().nodes} />
            <Show when={shown().summary.uncarded > 0}>
              <div class="insight-fill">
                <button
                  type="button"
                  class="btn btn-primary"
                  disabled={pending() === 0 || isFilling()}
                  onClick={fillMap}
                >
                  {isFilling() ? '已经在补了' : `给没卡的 ${shown().summary.uncarded} 个点一次补齐`}
                </button>
                <Show when={isFilling()}>
                  <p>补卡跑在后台，进度在右上角的任务里；补完这里的读数会翻。</p>
                </Show>
              </div>
            </Show>
          </>
        )}
      </Show>
      <ErrorLine text={insight.error || actions.error || marks.error || notice()} />
      <For each={groups}>
        {({ title, note, points }) => (
          <InsightGroup
            title={title}
            note={note}
            points={points()}
            pending={pending()}
            onAct={act}
            onMark={mark}
          />
        )}
      </For>
      <InsightGroup
        title={`标了「无需卡片」的 ${exempted().length} 个知识点`}
        note="这些点只剩讲解：卡不再进复习，也不出卡、不考试。要收回来就点那一行的「需要卡片」。"
        points={exempted()}
        pending={pending()}
        onAct={act}
        onMark={mark}
      />
    </Modal>
  );
}

/** Its counts are those of the bar and of the groups below. */
function Summary(props: { of: MapInsight }) {
  const summary = () => props.of.summary;
  const toPractise = () => countHeld(props.of.nodes, 'growing', 'weak', 'unpracticed');
  return (
    <>
      <p class="insight-lead">
        这张图有 {summary().nodes - summary().exempt} 个知识点：{summary().strong} 个都还记得，{toPractise()}{' '}
        个要接着练，{summary().to_sit} 个可以来考。
        <Show when={summary().exempt > 0}>另有 {summary().exempt} 个标了「无需卡片」，不在这些账上。</Show>
      </p>
      <Readings
        of={[
          ['都还记得', `${summary().strong} 个`],
          ['要接着练', `${toPractise()} 个`],
          ['缺卡或角度不全', `${summary().card_gaps} 个`],
          ['待考', `${summary().to_sit} 个`],
        ]}
      />
    </>
  );
}
