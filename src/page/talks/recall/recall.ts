/** The recall of one node of an open map: the talk with the coach, which goes on while its panel is folded. */
import { batch, createSignal } from 'solid-js';
import type { RecallGrade, RecallSession, RecallTurn } from '../../../shared/records/recall.ts';
import { loadPreferredAgentId } from '../../panel/agents.ts';
import { latest } from '../../ui/latest.ts';
import { cleanChannelError } from '../../ui/text.ts';
import type { WorkspaceScope } from '../../workspace/scope.ts';
import { primeSoundEffects } from './sounds.ts';
import { createRecallStage, type RecallCanvas } from './stage.ts';

type Phase = 'opening' | 'chat' | 'finishing' | 'graded';

export type RecallController = ReturnType<typeof createRecallController>;

const controllers = new WeakMap<WorkspaceScope, RecallController>();

/** The one of this map. */
export function useRecall(scope: WorkspaceScope): RecallController {
  const controller = controllers.get(scope) ?? createRecallController(scope);
  controllers.set(scope, controller);
  return controller;
}

function createRecallController(scope: WorkspaceScope) {
  const stage = createRecallStage(scope);
  const [currentId, setCurrentId] = createSignal<string | null>(null);
  const [phase, setPhase] = createSignal<Phase>('opening');
  const [session, setSession] = createSignal<RecallSession | null>(null);
  const [grade, setGrade] = createSignal<RecallGrade | null>(null);
  /** What the coach is judging. */
  const [said, setSaid] = createSignal('');
  const [busy, setBusy] = createSignal(false);
  const [error, setError] = createSignal('');
  /** What the host answers for an earlier one changes nothing. */
  const visit = latest();

  /** One question to the host. `work` is told whether the recall is still the same; false when the question has failed. */
  async function ask(what: string, work: (isCurrent: () => boolean) => Promise<void>): Promise<boolean> {
    const isCurrent = visit.follow();
    setBusy(true);
    setError('');
    try {
      await work(isCurrent);
      return true;
    } catch (cause) {
      console.error(`Failed to ${what}:`, cause);
      if (isCurrent()) setError(cleanChannelError(cause));
      return !isCurrent();
    } finally {
      if (isCurrent()) {
        setSaid('');
        setBusy(false);
      }
    }
  }

  async function start(nodeId: string): Promise<void> {
    if (!scope.mm.mindmapState.nodes.has(nodeId)) return;
    if (currentId() === nodeId) {
      scope.openLeftPanel('recall');
      return;
    }
    forget();
    primeSoundEffects();
    batch(() => {
      scope.playback.stop();
      scope.openLeftPanel('recall');
      setCurrentId(nodeId);
    });
    stage.enter(nodeId);
    const isCurrent = visit.follow();
    await ask('open the recall', async () => {
      const agentId = await loadPreferredAgentId('recall');
      const opened = await desktopAPI.recall.coachOpen(Number(nodeId), agentId);
      if (!isCurrent()) return;
      setSession(opened);
      if (opened.lit.length > 0) stage.light(nodeId, opened.points, opened.lit);
    });
    if (isCurrent()) setPhase('chat');
  }

  /** False when the words were not taken: the learner gets them back. */
  async function send(text: string): Promise<boolean> {
    const answer = text.trim();
    const running = session();
    if (!answer || !running || busy() || phase() !== 'chat') return false;
    setSaid(answer);
    return ask('take a recall turn', async (isCurrent) => {
      const progress = await desktopAPI.recall.coachTurn(running.session_id, answer);
      if (!isCurrent()) return;
      const { feedback, question, wrong, new_lit, new_settled, lit, settled, done } = progress;
      const key = String(running.node_id);
      const turn: RecallTurn = {
        question,
        answer,
        feedback,
        lit: new_lit.map(({ id }) => id),
        wrong,
        settled: new_settled,
      };
      batch(() => {
        setSaid('');
        setSession({ ...running, lit, settled, turns: [...running.turns, turn] });
        stage.light(key, running.points, lit);
      });
      stage.flash(key, new_lit);
      stage.score(new_settled, done);
    });
  }

  async function finish(): Promise<void> {
    const running = session();
    if (!running || busy() || phase() !== 'chat') return;
    setPhase('finishing');
    const isDone = await ask('finish the recall', async (isCurrent) => {
      const { grade, feedback, settled } = await desktopAPI.recall.coachFinish(running.session_id);
      if (!isCurrent()) return;
      const told: RecallTurn = { question: '', answer: '', feedback, lit: [], wrong: [], settled };
      batch(() => {
        setSession({
          ...running,
          settled: [...running.settled, ...settled],
          turns: [...running.turns, told],
        });
        setGrade(grade);
        setPhase('graded');
      });
      stage.reveal(String(running.node_id), running.points);
      stage.score(settled, true);
    });
    if (!isDone) setPhase('chat');
  }

  /** A graded recall stays as it is; one under way is dropped, and must be before the next one opens. */
  async function restart(): Promise<void> {
    const nodeId = currentId();
    const running = session();
    if (nodeId === null || busy()) return;
    if (running && phase() !== 'graded') {
      const isWanted = visit.follow();
      setBusy(true);
      await desktopAPI.recall.coachRestart(running.session_id).catch(() => {});
      if (!isWanted()) return;
    }
    forget();
    await start(nodeId);
  }

  function forget(): void {
    visit.end();
    batch(() => {
      setCurrentId(null);
      setPhase('opening');
      setSession(null);
      setGrade(null);
      setSaid('');
      setBusy(false);
      setError('');
    });
  }

  /** Leaves the node; the talk can be taken up again. */
  function exit(): void {
    if (currentId() !== null) {
      forget();
      if (scope.leftPanel() === 'recall') scope.openLeftPanel(null);
    }
    stage.leave();
  }

  return {
    /** The node that is recalled, null for none. */
    currentId,
    phase,
    /** Null until the coach is there. */
    session,
    grade,
    said,
    busy,
    error,
    latestQuestion: () => session()?.turns.at(-1)?.question ?? '',
    start,
    send,
    finish,
    restart,
    exit,
    /** Brings a node to the middle, covered, unless the learner has recalled it just now. A talk about it goes on. */
    show(nodeId: string, isRecalled: boolean): void {
      if (currentId() === nodeId) {
        stage.centre(nodeId);
        return;
      }
      exit();
      stage.enter(nodeId, !isRecalled);
    },
    /** Null when the canvas goes. */
    attachEngine(engine: RecallCanvas | null): void {
      stage.attach(engine);
      if (!engine) exit();
    },
  };
}
