/**
 * The recall of one node of an open map, which goes on while its panel is folded. The host keeps the talk with the coach:
 * the page shows what it reads there, so that a page that was away misses no answer, and another device can go on.
 */
import { batch, createMemo, createRoot, createSignal } from 'solid-js';
import { onEventsResumed } from '../../../bridge/webBridge.ts';
import { typedText } from '../../../shared/looseValues.ts';
import type { RecallSession } from '../../../shared/records/recall.ts';
import { loadPreferredAgentId } from '../../panel/agents.ts';
import { draftOf } from '../../ui/draft.ts';
import { keepSame } from '../../ui/keepSame.ts';
import { latest } from '../../ui/latest.ts';
import { cleanChannelError } from '../../ui/text.ts';
import type { WorkspaceScope } from '../../workspace/scope.ts';
import { primeSoundEffects } from './sounds.ts';
import { createRecallStage, type RecallCanvas } from './stage.ts';

/** What is said of words that came to nothing while the page was away. */
const UNHEARD = '这一句没能判出来';

type Phase = 'opening' | 'chat' | 'finishing' | 'graded';

export type RecallController = ReturnType<typeof createRecallController>;

const controllers = new WeakMap<WorkspaceScope, RecallController>();

/** The one of this map. */
export function useRecall(scope: WorkspaceScope): RecallController {
  const controller = controllers.get(scope) ?? createRoot(() => createRecallController(scope));
  controllers.set(scope, controller);
  return controller;
}

function createRecallController(scope: WorkspaceScope) {
  const stage = createRecallStage(scope);
  const [currentId, setCurrentId] = createSignal<string | null>(null);
  const [session, setSession] = createSignal<RecallSession | null>(null);
  /** On its way to the coach: the learner's words, or empty to hear the rest. */
  const [sending, setSending] = createSignal<string | null>(null);
  const [error, setError] = createSignal('');
  /** What is being written; it stays until the coach has answered. */
  const draft = createMemo(() => draftOf(`recall/${currentId()}`));
  const asked = () => sending() ?? session()?.asked ?? null;
  const phase = createMemo((): Phase => {
    if (session()?.grade) return 'graded';
    if (asked() === '') return 'finishing';
    return session() || error() ? 'chat' : 'opening';
  });
  /** What the host answers for an earlier recall changes nothing. */
  const visit = latest();
  const reading = latest();
  let unfollow = () => {};

  async function begin(nodeId: string, dropped: RecallSession | null = null): Promise<void> {
    forget();
    const isCurrent = visit.follow();
    primeSoundEffects();
    batch(() => {
      scope.playback.stop();
      scope.openLeftPanel('recall');
      setCurrentId(nodeId);
    });
    unfollow = follow();
    stage.enter(nodeId);
    if (dropped) await desktopAPI.recall.coachRestart(dropped.session_id).catch(() => {});
    await read(open).catch((cause) => isCurrent() && fail(cause));
  }

  /** The coach's answers come this way too, and what is said on another device. */
  function follow(): () => void {
    const { onTaskCreated, onTaskComplete, onTaskError } = desktopAPI;
    const sources = [onTaskCreated, onTaskComplete, onTaskError, onEventsResumed];
    const ends = sources.map((subscribe) => subscribe(reread));
    return () => {
      for (const end of ends) end();
    };
  }

  function forget(): void {
    visit.end();
    reading.end();
    unfollow();
    batch(() => {
      setCurrentId(null);
      setSession(null);
      setSending(null);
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

  function fail(cause: unknown): void {
    console.error('Recall:', cause);
    setError(cleanChannelError(cause));
  }

  /** Goes on with the recall that is under way on any device, or begins one. */
  async function open(): Promise<RecallSession> {
    const nodeId = Number(currentId());
    return desktopAPI.recall.coachOpen(nodeId, await loadPreferredAgentId('recall'));
  }

  async function reread(): Promise<void> {
    const held = session();
    if (held ? held.grade : !error()) return;
    const find = async () => (held && (await desktopAPI.recall.coachRead(held.session_id))) ?? open();
    await read(find).catch((cause) => console.error('Failed to read a recall:', cause));
  }

  /** Shows the recall as the host has it; the newest reading wins. */
  async function read(find: () => Promise<RecallSession>): Promise<RecallSession> {
    const isNewest = reading.begin();
    const held = await find();
    if (isNewest()) take(held);
    return held;
  }

  function take(held: RecallSession): void {
    const last = session();
    const before = last?.session_id === held.session_id ? last : null;
    const fresh = held.turns.slice(before?.turns.length ?? -1);
    const isAnswered = (words: string | null) => fresh.some(({ answer }) => answer === words);
    const written = typedText(draft().text());
    const key = String(held.node_id);
    const pointsIn = (lit: readonly string[]) => held.points.filter(({ id }) => lit.includes(id));

    batch(() => {
      setSession(keepSame(last ?? undefined, { ...held, resumed: (before ?? held).resumed }));
      if (isAnswered(written)) draft().write('');
      if (held.grade || isAnswered(sending())) setSending(null);
      if (held.grade || held.asked !== null || fresh.length > 0) setError('');
      else if (sending() === null && written !== '' && before?.asked === written) setError(UNHEARD);
      if (held.grade) stage.reveal(key);
      else if (held.lit.join() !== (last?.lit ?? []).join()) stage.light(key, pointsIn(held.lit));
    });
    if (!before || fresh.length === 0) return;
    if (!held.grade) stage.flash(key, pointsIn(fresh.flatMap(({ lit }) => lit)));
    stage.score(
      fresh.flatMap(({ settled }) => settled),
      held.settled.length >= held.knowledge.length,
    );
  }

  /** False when the coach has not heard it. */
  async function tell(words: string, say: () => Promise<unknown>): Promise<boolean> {
    const isCurrent = visit.follow();
    batch(() => {
      setSending(words);
      setError('');
    });
    try {
      await say();
    } catch (cause) {
      if (isCurrent()) fail(cause);
    }
    if (!isCurrent()) return true;
    // Where only the line was broken, it has been heard all the same: that takes the failure back.
    await reread();
    if (!isCurrent()) return true;
    if (sending() === words) setSending(null);
    return error() === '';
  }

  return {
    /** The node that is recalled, null for none. */
    currentId,
    phase,
    /** Null until the coach is there. */
    session,
    grade: () => session()?.grade ?? null,
    /** What the coach is judging. */
    said: () => asked() ?? '',
    busy: () => asked() !== null,
    error,
    draft,
    async start(nodeId: string): Promise<void> {
      if (!scope.mm.mindmapState.nodes.has(nodeId)) return;
      if (currentId() === nodeId) scope.openLeftPanel('recall');
      else await begin(nodeId);
    },
    async send(text: string): Promise<boolean> {
      const answer = typedText(text);
      if (!answer || !session() || asked() !== null || phase() !== 'chat') return false;
      return tell(answer, async () => {
        // One that has ended on another device is opened anew.
        const { session_id } = await read(open);
        await desktopAPI.recall.coachTurn(session_id, answer);
      });
    },
    async finish(): Promise<void> {
      const running = session();
      if (!running || asked() !== null || phase() !== 'chat') return;
      await tell('', () => desktopAPI.recall.coachFinish(running.session_id));
    },
    /** A graded recall stays as it is; one under way is dropped, and must be before the next one opens. */
    async restart(): Promise<void> {
      const nodeId = currentId();
      const held = session();
      if (nodeId !== null && asked() === null) await begin(nodeId, held?.grade ? null : held);
    },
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
