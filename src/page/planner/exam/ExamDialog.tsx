/*
 * Shows one map's exam in a modal whose body and footer both switch on the phase of a single
 * sitting. The sitting holds the papers, answers and errors; the components here read it and call
 * its actions. A new exam goes from confirm through loading, paper and grading to result, while a
 * paper that is still open leads straight to paper or grading. During loading and grading the
 * footer offers no button.
 */
import './exam.css';
import { For, type JSX, Match, Show, Switch } from 'solid-js';
import { MIN_EXAM_NODES } from '../../../shared/records/exam.ts';
import { ErrorLine } from '../../ui/ErrorLine.tsx';
import { firstClick } from '../../ui/firstClick.ts';
import { Modal } from '../../ui/Modal.tsx';
import { ExamResult } from './ExamResult.tsx';
import { createSitting, type Sitting } from './sitting.ts';

interface ExamDialogProps {
  mindmapId: number;
  mindmapTitle: string;
  onClose: () => void;
}

/** Can I prove it? An exam in the learner's own words, on what he remembers of a map. */
export function ExamDialog(props: ExamDialogProps) {
  // Created once from the id at that moment, so the sitting stays with this map even if the prop
  // changes.
  const sitting = createSitting(props.mindmapId);
  // Each call makes a new button, because several footer cases need their own. Leaving a paper
  // this way hands in nothing; what was written stays in the draft that the sitting keeps.
  const close = (label = '关闭') => (
    <button type="button" class="btn" onClick={props.onClose}>
      {label}
    </button>
  );
  // A map that is not in the host's list is null and counts as having 0 strong nodes.
  const canStart = () => (sitting.map()?.strong_nodes ?? 0) >= MIN_EXAM_NODES;

  // The assertions on paper() rest on the phases: 'paper' needs an open paper and 'result' a
  // chosen graded one, and paper() returns the one or the other. A failed hand-in leads back to
  // 'paper' and not to 'failed', so the learner keeps his text and sees the error above the
  // questions.
  return (
    <Modal
      title={`考试 · ${props.mindmapTitle}`}
      class={`exam-dialog ${['paper', 'result'].includes(sitting.phase()) ? 'modal-whole' : ''}`}
      onClose={props.onClose}
      footer={
        <Switch>
          <Match when={sitting.phase() === 'confirm'}>
            {close()}
            <Show when={sitting.gradedPapers().length > 0}>
              <button type="button" class="btn" onClick={sitting.showLastResult}>
                看上一场成绩
              </button>
            </Show>
            <Show when={canStart()}>
              <PrimaryButton onClick={sitting.start}>开考出题</PrimaryButton>
            </Show>
          </Match>
          <Match when={sitting.phase() === 'paper'}>
            <p>没写的题按 0 分记，并给那个考点补一张复习卡。</p>
            {close('先不考了')}
            <PrimaryButton onClick={sitting.submit}>
              交卷批改（已写 {sitting.writtenCount()}/{sitting.paper()!.answers.length} 题）
            </PrimaryButton>
          </Match>
          <Match when={sitting.phase() === 'result'}>
            {close()}
            <PrimaryButton onClick={sitting.start}>再考一场</PrimaryButton>
          </Match>
          <Match when={sitting.phase() === 'failed'}>
            {close()}
            <PrimaryButton onClick={sitting.start}>再试一次</PrimaryButton>
          </Match>
        </Switch>
      }
    >
      <Switch>
        <Match when={sitting.phase() === 'loading'}>
          <Waiting lead="正在准备卷子…">出题要问一次 AI，可能要等十几秒。</Waiting>
        </Match>
        <Match when={sitting.phase() === 'confirm'}>
          <Readiness sitting={sitting} canStart={canStart()} />
        </Match>
        <Match when={sitting.phase() === 'paper'}>
          <Paper sitting={sitting} />
        </Match>
        <Match when={sitting.phase() === 'grading'}>
          <Waiting lead="正在逐题批改…">
            判完整卷要问一次 AI，可能要等十几秒。关掉窗口不影响批改，稍后从这张图再点「考试」就能看到成绩。
          </Waiting>
        </Match>
        <Match when={sitting.phase() === 'result'}>
          <ExamResult paper={sitting.paper()!} unsent={sitting.unsent(sitting.paper()!)} />
        </Match>
        <Match when={sitting.phase() === 'failed'}>
          <p class="exam-lead">这次没能开考。</p>
          <ErrorLine text={sitting.error()} />
        </Match>
      </Switch>
    </Modal>
  );
}

/**
 * Used for starting and handing in, the actions that set the host to work; closing and looking
 * back have plain buttons. The handler is read from the props at the click.
 */
function PrimaryButton(props: { onClick: () => void; children: JSX.Element }) {
  return (
    <button type="button" class="btn btn-primary" onClick={firstClick(() => props.onClick())}>
      {props.children}
    </button>
  );
}

/**
 * The status role lets a screen reader announce the wait without moving the focus.
 */
function Waiting(props: { lead: string; children: JSX.Element }) {
  return (
    <div class="exam-waiting" role="status">
      <span class="spinner" />
      <p class="exam-lead">{props.lead}</p>
      <p class="exam-note">{props.children}</p>
    </div>
  );
}

/**
 * Tells the learner where he stands before an exam: no cards on the map, too few strong nodes, or
 * enough to start. Were the minimum 4, a map with 3 strong nodes would be told that 4 - 3 = 1 is
 * lacking. Past marks and the error stand outside these cases and show in each of them. A total of
 * null means that no mark was given, which is not the same as 0.
 */
function Readiness(props: { sitting: Sitting; canStart: boolean }) {
  return (
    <>
      <Show
        when={props.sitting.map()}
        fallback={<p class="exam-lead">这张图上还没有闪卡。先上一节课或给知识点出卡，练稳了再来考。</p>}
      >
        {(map) => (
          <>
            <p class="exam-lead">这张图上有 {map().strong_nodes} 个知识点已经练稳，考试就照这些点出题。</p>
            <Show
              when={props.canStart}
              fallback={
                <p class="exam-note">
                  一场至少要 {MIN_EXAM_NODES} 个练稳的知识点，这里还差 {MIN_EXAM_NODES - map().strong_nodes}{' '}
                  个。去闪卡复习把到期那些答上去，每个知识点底下的卡都答稳了，它就能进考卷。
                </p>
              }
            >
              <p>
                {map().untested_nodes > 0
                  ? `其中 ${map().untested_nodes} 个还没考过，开考就从没考过的那些出题；这场答完，下场接着考剩下的。`
                  : '这些知识点都已经考过，开考会把最久没考的那几个再考一遍。'}
              </p>
              <p class="exam-note">
                题目由 AI 现出，每题都要你自己把机制讲清楚，写完点交卷就按题打分。答不全的那个考点，AI
                会当场给你补一张复习卡，下次到期复习它。
              </p>
            </Show>
          </>
        )}
      </Show>
      <Show when={props.sitting.gradedPapers().length > 0}>
        <p class="exam-note">
          这张图已经考过 {props.sitting.gradedPapers().length} 场：
          {props.sitting
            .gradedPapers()
            .map(({ total }) => (total === null ? '没批出分' : `${total} 分`))
            .join('、')}
          。
        </p>
      </Show>
      <ErrorLine text={props.sitting.error()} />
    </>
  );
}

/**
 * May only be rendered while there is a paper, which the 'paper' phase ensures. Each field takes
 * its text from the sitting by the question's ordinal and writes every input back there, so text
 * from another window or device appears here too. A question without an entry shows an empty
 * field.
 */
function Paper(props: { sitting: Sitting }) {
  const questions = () => props.sitting.paper()!.answers;
  return (
    <>
      <p class="exam-lead">
        {questions().length} 道题，每题 10 分。写下你自己的理解，不必凑字数，也不必抄书上的说法。
      </p>
      <ErrorLine text={props.sitting.error()} />
      <For each={questions()}>
        {({ ordinal, node_title, question }) => (
          <section class="exam-question">
            <header>
              <span>第 {ordinal} 题</span>
              <span>{node_title}</span>
            </header>
            <h3>{question}</h3>
            <textarea
              class="form-input"
              rows={4}
              placeholder="写下你的理解"
              aria-label={`第 ${ordinal} 题：${question}`}
              value={props.sitting.answers()[ordinal] ?? ''}
              onInput={(event) => props.sitting.write(ordinal, event.currentTarget.value)}
            />
          </section>
        )}
      </For>
    </>
  );
}
