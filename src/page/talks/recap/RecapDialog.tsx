/*
 * Turns the latest recap of a map and an estimate of its size into one of five phases, which
 * decides the buttons and the body of the modal. Starting and stopping only ask the host; the
 * outcome comes back through latest, so closing and reopening the dialog loses no recap. What
 * doneWith holds is the id up to which recaps are passed over, which lets the user go from an old
 * result back to the confirmation.
 */
import './recap.css';
import { createMemo, createSignal, Match, Switch } from 'solid-js';
import { RECAP_DEEP_LEVEL, type RecapEstimate } from '../../../shared/records/recap.ts';
import { createActions } from '../../ui/actions.ts';
import { ErrorLine } from '../../ui/ErrorLine.tsx';
import { createHostData } from '../../ui/hostData.ts';
import { Modal } from '../../ui/Modal.tsx';
import { Readings } from '../../ui/Readings.tsx';
import { FINISHED_TASK_STATUSES } from '../../workspace/runningTasks.ts';
import type { Workspace } from '../../workspace/workspace.ts';
import { followLatestRecap } from './latestRecap.ts';
import { RecapReportView } from './RecapReportView.tsx';

/**
 * A map of exactly 300 nodes is still told the shorter time; one of 301 is told the longer.
 */
const LARGE_MAP = 300;

interface RecapDialogProps {
  ws: Workspace;
  onClose: () => void;
}

/** Lets a model put the map in order. The recap goes on without the dialog, which shows how far it is, or what it did. */
export function RecapDialog(props: RecapDialogProps) {
  const { mindmapId } = props.ws;
  const latest = followLatestRecap(mindmapId);
  const actions = createActions();
  /** What the user has seen of the last recap is done with. */
  const [doneWith, setDoneWith] = createSignal(0);
  // Null while nothing has been read, when there is no recap, and once the last one is done with:
  // with doneWith at 7, recap 7 is passed over and recap 8 shows.
  const recap = () => {
    const last = latest();
    return last && last.id > doneWith() ? last : null;
  };
  const isRunning = createMemo(() => recap() !== null && !FINISHED_TASK_STATUSES.includes(recap()!.status));
  const estimate = createHostData('recap estimate', () => desktopAPI.recap.estimate(mindmapId), {
    // True only when a confirmation may be due: the latest recap has been looked up, and none is
    // left to show.
    of: () => latest() !== undefined && recap() === null,
  });

  const start = () =>
    actions.run('start recap', async () => {
      await desktopAPI.recap.run(mindmapId);
      // Without this, latest might not hold the new recap yet, and the check below would take a
      // good start for a failure.
      await latest.reload();
      if (!recap()) throw new Error('整理没能开始，这张图没有改动');
    });
  const stop = () => actions.run('stop recap', () => desktopAPI.recap.abort(mindmapId));
  // Leads back to the confirmation. An old error left in actions would hold the phase at failed,
  // and the map may have changed since the last estimate, so that is read anew.
  const again = () => {
    actions.clearError();
    setDoneWith(latest()?.id ?? 0);
    void estimate.reload();
  };

  const report = () => recap()?.report;
  // Gives a text for any recap, even a running or successful one, so phase has to ask about those
  // first. The recap's own message goes before the errors of the dialog's calls.
  const failure = () =>
    (recap() && (recap()!.error_message || '整理没能跑完')) ||
    actions.error ||
    estimate.error ||
    latest.error;

  // The order matters: a failure outranks an estimate still held from before, and checking is what
  // remains when nothing else has come. A stopped recap has ended without a report, so it shows as
  // failed.
  const phase = () => {
    if (isRunning()) return 'running';
    if (report()) return 'report';
    if (failure()) return 'failed';
    return estimate() ? 'confirm' : 'checking';
  };

  const CloseButton = (button: { children: string; primary?: boolean }) => (
    <button
      type="button"
      class={`btn ${button.primary ? 'btn-primary' : 'btn-secondary'}`}
      onClick={() => props.onClose()}
    >
      {button.children}
    </button>
  );
  const AgainButton = () => (
    <button type="button" class="btn btn-secondary" onClick={again}>
      再整理一次
    </button>
  );

  return (
    <Modal
      title="复盘整理"
      class="recap-dialog"
      onClose={props.onClose}
      footer={
        <Switch>
          <Match when={phase() === 'confirm'}>
            <CloseButton>取消</CloseButton>
            <button type="button" class="btn btn-primary" disabled={actions.busy} onClick={start}>
              开始整理
            </button>
          </Match>
          <Match when={phase() === 'running'}>
            <button type="button" class="btn btn-secondary" onClick={stop}>
              中止整理
            </button>
          </Match>
          <Match when={phase() === 'report'}>
            <AgainButton />
            <CloseButton primary>完成</CloseButton>
          </Match>
          <Match when={phase() === 'failed'}>
            <AgainButton />
            <CloseButton>关闭</CloseButton>
          </Match>
        </Switch>
      }
    >
      <Switch>
        <Match when={phase() === 'checking'}>
          <p>正在看这张图的结构…</p>
        </Match>
        <Match when={phase() === 'confirm'}>
          <Introduction estimate={estimate()!} />
        </Match>
        <Match when={phase() === 'running'}>
          <p>正在一轮一轮整理这张图的层级…</p>
          <div class="progress-bar">
            <span style={{ width: `${recap()?.progress}%` }} />
          </div>
          <p class="recap-note">
            整理期间这张图你照常看。关掉这个窗口不影响整理，稍后从工具条再进来就能看到进展；整理完成后画布会自动换成新的排布。
          </p>
          <ErrorLine text={actions.error} />
        </Match>
        <Match when={report()}>
          {(shown) => <RecapReportView report={shown()} scope={props.ws.scope} />}
        </Match>
        <Match when={phase() === 'failed'}>
          <p>整理没能跑完。</p>
          <ErrorLine text={failure()} />
          <p class="recap-note">这张图没有改动，也不会留下半成品。</p>
        </Match>
      </Switch>
    </Modal>
  );
}

/**
 * Tells what a recap will do and how far it may go, before the user agrees to it.
 */
function Introduction(props: { estimate: RecapEstimate }) {
  return (
    <>
      <p>
        这张图有 {props.estimate.nodeCount} 个节点，最深到第 {props.estimate.maxLevel} 层，其中{' '}
        {props.estimate.deepNodes} 个嵌在第 {RECAP_DEEP_LEVEL} 层及以下。
      </p>
      <p class="recap-note">
        整理会一轮一轮地看这张图：把挂错位置的节点挪回该在的分支，把散在几处的同一条知识并到一起，把「第 1
        课」这类课时标题单独归成一条支线，再列出图里没讲到的知识点。整理只改排布，标题和正文一个字不动，图上的闪卡、上课记录、掌握度照旧接着用。
      </p>
      <Readings
        of={[
          ['节点', `${props.estimate.nodeCount} 个`],
          ['一轮改', `最多 ${props.estimate.changesPerRound} 处`],
          ['问 AI', `最多 ${props.estimate.maxRounds} 次`],
        ]}
      />
      <p class="recap-note">
        {props.estimate.nodeCount > LARGE_MAP ? '图比较大，可能要十几分钟' : '全程可能要几分钟'}
        ，期间可以照常做别的事，也可以关掉这个窗口。
      </p>
    </>
  );
}
