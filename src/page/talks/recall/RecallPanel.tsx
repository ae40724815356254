/*
 * Draws the recall talk in a side panel: choosing a node, the questions and answers, and the grade
 * at the end. The state belongs to the controller from `useRecall`, which `RecallTalk` obtains
 * once and hands to the header, the chooser and the conversation. Typed and dictated words meet in
 * the controller's draft, while a voice call passes its words on directly; both ways end in
 * `recall.send`. The turn that this adds to the session brings new bubbles, moves the focus and
 * has the next question read out.
 */
import './recall.css';
import Brain from 'lucide-solid/icons/brain';
import Volume2 from 'lucide-solid/icons/volume-2';
import VolumeOff from 'lucide-solid/icons/volume-off';
import X from 'lucide-solid/icons/x';
import { createEffect, createMemo, createSignal, For, on, onCleanup, Show } from 'solid-js';
import { typedText } from '../../../shared/looseValues.ts';
import type { RecallTurn } from '../../../shared/records/recall.ts';
import { pathFromRoot } from '../../../shared/tree.ts';
import { shownInRecall } from '../../canvas/recallMask.ts';
import { AgentPicker } from '../../panel/AgentPicker.tsx';
import { Bubble, WaitingBubble } from '../../panel/Bubble.tsx';
import { ChatList } from '../../panel/ChatList.tsx';
import { Composer } from '../../panel/Composer.tsx';
import { SidePanel } from '../../panel/SidePanel.tsx';
import { ErrorLine } from '../../ui/ErrorLine.tsx';
import { createHostData } from '../../ui/hostData.ts';
import { IconButton } from '../../ui/IconButton.tsx';
import { VoiceCallBar } from '../../voice/call/VoiceCallBar.tsx';
import { createVoiceCall } from '../../voice/call/voiceCall.ts';
import { speakWithAgentVoice, stopNarrationAudio } from '../../voice/narrationAudio.ts';
import { useVoiceInput } from '../../voice/useVoiceInput.ts';
import type { WorkspaceScope } from '../../workspace/scope.ts';
import { Mistakes, RecallGradeLine, Score } from './RecallGradeLine.tsx';
import { type RecallController, useRecall } from './recall.ts';

interface RecallPanelProps {
  ws: WorkspaceScope;
  /** The place of its folded tab among those of the left edge, from the top. */
  tabPlace: number;
  /** How many pixels of its edge the open panel takes from the map. */
  onInsetChange: (inset: number) => void;
}

/** Beside the map: a coach lets the learner say from memory what a node holds. */
export function RecallPanel(props: RecallPanelProps) {
  // Whether the panel is open is not kept here but derived from the workspace, which names one
  // left panel at a time. An inset is passed on only while this panel is that one, so a folded
  // panel does not overwrite what another has reported.
  const isOpen = () => props.ws.leftPanel() === 'recall';
  return (
    <SidePanel
      name="回想"
      tabTitle="展开回想面板"
      icon={Brain}
      tabPlace={props.tabPlace}
      activity="recall"
      settingKey="panel_recall"
      minW={300}
      minH={320}
      collapsed={!isOpen()}
      onInsetChange={(inset) => isOpen() && props.onInsetChange(inset)}
      onCollapsedChange={(collapsed) => props.ws.openLeftPanel(collapsed ? null : 'recall')}
    >
      <RecallTalk ws={props.ws} isOpen={isOpen()} />
    </SidePanel>
  );
}

function RecallTalk(props: { ws: WorkspaceScope; isOpen: boolean }) {
  const recall = useRecall(props.ws);
  const { session, phase, draft } = recall;
  // A memo passes on only a changed number. A session that is replaced by one with as many turns
  // therefore neither moves the focus nor has the question read again.
  const turnCount = createMemo(() => session()?.turns.length ?? 0);
  /** Of a deleted node nothing can be tried once more. */
  const isOnMap = () => props.ws.mm.mindmapState.nodes.has(recall.currentId() ?? '');
  /** What is on its way to the coach stands among the answers. */
  const written = () => (recall.said() === typedText(draft().text()) ? '' : draft().text());
  // Unset until the composer has been mounted for the first time, hence the `?.` at its uses.
  let box: HTMLTextAreaElement | undefined;

  // Dictation works on the same draft as the keyboard. `draft()` is called afresh in both
  // callbacks, so they reach whichever draft is current.
  const voice = useVoiceInput({
    readDraft: () => draft().text(),
    writeDraft: (text) => draft().write(text),
    focusInput: () => box?.focus(),
  });
  // The call opens with the latest question, and what is said in it goes to the coach like typed
  // words.
  const call = createVoiceCall({
    greeting: () => session()?.turns.at(-1)?.question ?? '',
    agentId: () => session()?.agent_id ?? null,
    async reply(text) {
      // `send` reports a failure as false, but the call learns of it only by a throw. The message
      // falls back to a fixed sentence when the controller has none.
      if (!(await recall.send(text)))
        throw new Error(recall.error() || '这一句没能判出来，再说一遍或打字发。');
      // Read after `send` has resolved, so the last turn is the one that this answer brought
      // about.
      const turn = session()?.turns.at(-1);
      // What is spoken keeps the order of the bubbles, and empty parts drop out: feedback "Good",
      // one settled point with ok "x" and an empty gap, and question "Next?" become "Good", "x"
      // and "Next?" on three lines.
      const told = turn?.settled.flatMap(({ ok, gap }) => [ok, gap]) ?? [];
      return [turn?.feedback, ...told, turn?.question].filter(Boolean).join('\n');
    },
  });
  // A node without anything to recall can still be in the chat phase; without the second test it
  // would get a text box. No session counts as 0.
  const canTalk = () => phase() === 'chat' && (session()?.knowledge.length ?? 0) > 0;

  // Folding the panel or leaving the chat phase ends both dictation and call, so neither goes on
  // out of sight. The effect also runs on mounting, when there may be nothing to end.
  createEffect(() => {
    if (props.isOpen && phase() === 'chat') return;
    voice.finish();
    call.end();
  });
  // Only the three listed sources trigger this; `canTalk` and `call.active` are read untracked, so
  // the end of a call does not pull the focus by itself. The microtask lets the current update
  // finish first, as the box may only be mounted by it.
  createEffect(
    on([recall.currentId, phase, turnCount], () => {
      if (canTalk() && !call.active()) queueMicrotask(() => box?.focus());
    }),
  );

  // The current node decides between the chooser and the talk. An error "X" is shown as
  // "X，再点一次就好。" while the node is on the map, and as "X。" once it is deleted, since trying again
  // would lead nowhere. The line of a call has its own bubble only while the call is listening;
  // afterwards `recall.said()` shows the words.
  return (
    <>
      <RecallHeader {...props} recall={recall} turnCount={turnCount()} isInCall={call.active()} />
      <Show when={recall.currentId()} fallback={<ChooseNode {...props} recall={recall} />}>
        {(nodeId) => (
          <>
            <ChatList follows={[turnCount(), phase(), recall.said(), call.hisLine(), props.isOpen]}>
              <NodeTitle ws={props.ws} nodeId={nodeId()} />
              <Conversation recall={recall} />
              <Show when={call.active() && call.state() === 'listening' && call.hisLine()}>
                <Bubble from="learner" text={call.hisLine()} />
              </Show>
              <ErrorLine text={recall.error() && `${recall.error()}${isOnMap() ? '，再点一次就好' : ''}。`} />
            </ChatList>
            <Show when={canTalk()}>
              <Show when={!call.active()} fallback={<VoiceCallBar call={call} />}>
                <Composer
                  text={written()}
                  onText={draft().write}
                  placeholder="想起来什么说什么，说不全也没关系"
                  busy={recall.busy()}
                  busyText="正在判你讲到哪几条"
                  onSend={() => recall.send(draft().text())}
                  voice={voice}
                  onCall={() => {
                    // Dictation ends before the call starts; the other way round both would be on
                    // at once.
                    voice.finish();
                    call.start();
                  }}
                  ref={(element) => {
                    box = element;
                  }}
                />
              </Show>
            </Show>
            <Show when={phase() === 'graded'}>
              <div class="recall-end">
                <button type="button" class="btn btn-primary" onClick={recall.exit}>
                  回到导图
                </button>
                <button
                  type="button"
                  class="btn"
                  title="再回想一遍这个节点，刚那一场的结果照旧留着"
                  onClick={recall.restart}
                >
                  再回想一遍
                </button>
              </div>
            </Show>
          </>
        )}
      </Show>
    </>
  );
}

/**
 * The values arrive as getters from JSX and stay reactive only when read through `props`.
 * Destructuring `isOpen`, `turnCount` or `isInCall` would freeze them.
 */
interface HeaderProps {
  ws: WorkspaceScope;
  isOpen: boolean;
  recall: RecallController;
  /**
   * A change of this number is the signal to read a question out.
   */
  turnCount: number;
  /**
   * During a call the header keeps silent, because the call's reply already contains the question.
   */
  isInCall: boolean;
}

function RecallHeader(props: HeaderProps) {
  const { currentId, session, phase, busy, restart, finish, exit } = props.recall;
  // Lasts as long as the header is mounted and starts switched on.
  const [isSpeaking, setSpeaking] = createSignal(true);
  const speech = createHostData('speech settings', () => desktopAPI.tts.getConfig(), {
    of: () => props.isOpen,
    keepsLast: true,
  });
  const total = () => session()?.knowledge.length ?? 0;
  // With 3 of 3 points settled the finish button becomes the primary one. With 2 of 3 it stays
  // plain but can be pressed; with a total of 0 it is disabled.
  const settled = () => session()?.settled.length ?? 0;
  // Decides what the cross does: leave the recall when there is one, otherwise just fold the
  // panel.
  const isActive = () => currentId() !== null;

  // Tracks the turn count alone, so unfolding the panel or switching the sound on does not repeat
  // an old question. `defer` skips the first run, which would otherwise read out a talk that was
  // already there on mounting.
  createEffect(
    on(
      () => props.turnCount,
      () => {
        const question = session()?.turns.at(-1)?.question;
        if (question && props.isOpen && isSpeaking() && !props.isInCall) {
          void speakWithAgentVoice(question, session()?.agent_id);
        }
      },
      { defer: true },
    ),
  );
  // Muting or folding cuts off a question that is being read; the cleanup below does so when the
  // header goes away.
  createEffect(() => (props.isOpen && isSpeaking()) || stopNarrationAudio());
  onCleanup(stopNarrationAudio);

  return (
    <header class="recall-header">
      <h2>主动回想</h2>
      <Show when={total() > 0}>
        <small>
          讲完 {settled()} / {total()} 个知识点
        </small>
      </Show>
      <Show when={speech()?.ready}>
        <button
          type="button"
          class="icon-btn"
          title={isSpeaking() ? '这一格不再念出来' : '把每一句问话念出来'}
          aria-label="念出问话"
          aria-pressed={isSpeaking()}
          onClick={() => setSpeaking(!isSpeaking())}
        >
          <Show when={isSpeaking()} fallback={<VolumeOff size={16} />}>
            <Volume2 size={16} />
          </Show>
        </button>
      </Show>
      <IconButton
        label={isActive() ? '退出回想' : '收起'}
        onClick={() => (isActive() ? exit() : props.ws.openLeftPanel(null))}
      >
        <X size={16} />
      </IconButton>
      <div class="recall-bar">
        <AgentPicker surface="recall" label="谁来问" current={session()?.agent_id} />
        <Show when={isActive() && phase() === 'chat'}>
          <button
            type="button"
            class="btn btn-ghost btn-small"
            title="这一场不算，从头再问一遍"
            disabled={busy()}
            onClick={restart}
          >
            重来一遍
          </button>
          <button
            type="button"
            class="btn btn-small"
            classList={{ 'btn-primary': total() > 0 && settled() >= total() }}
            title="结束这一场，把还没想起来的几条直接摊开"
            disabled={busy() || total() === 0}
            onClick={finish}
          >
            结束回想
          </button>
        </Show>
      </div>
    </header>
  );
}

function NodeTitle(props: { ws: WorkspaceScope; nodeId: string }) {
  const { mm, cv } = props.ws;
  // Titles come through `shownInRecall`, not straight from the node, so the path follows the
  // canvas state of the recall. A key without a node gives an empty title.
  const titles = () => {
    const { nodes } = mm.mindmapState;
    return pathFromRoot(nodes, props.nodeId).map((key) => {
      const node = nodes.get(key);
      return node ? shownInRecall(node, cv.canvasState).title : '';
    });
  };
  // The path without its last part: 图, A, a1 gives "图 › A" above the heading a1. The root has an
  // empty trail and gets no such line.
  const trail = () => titles().slice(0, -1).join(' › ');
  return (
    <div class="recall-node">
      <Show when={trail()}>
        <p title={trail()}>{trail()}</p>
      </Show>
      <h3>{titles().at(-1)}</h3>
    </div>
  );
}

function ChooseNode(props: { ws: WorkspaceScope; recall: RecallController }) {
  const { mm, cv } = props.ws;
  // Exactly one selected card counts. None, two or more, or a key that is no longer on the map
  // give undefined, and the hint is shown in place of the button.
  const selected = () => {
    const [key, ...others] = cv.canvasState.selectedNodeIds;
    return others.length === 0 && key !== undefined ? mm.mindmapState.nodes.get(key) : undefined;
  };
  return (
    <div class="empty-state">
      <Show when={selected()} fallback={<p>先在导图上点一张卡片，再回这里点「回想这张卡片」。</p>}>
        {(node) => (
          <>
            <h3>{node().title}</h3>
            <button
              type="button"
              class="btn btn-primary"
              onClick={() => props.recall.start(String(node().id))}
            >
              回想这张卡片
            </button>
          </>
        )}
      </Show>
    </div>
  );
}

function Conversation(props: { recall: RecallController }) {
  // These are accessors and functions, so taking them out of the controller keeps them live.
  const { session, phase, said, grade } = props.recall;
  // Words on their way stand below the turns until `said()` is empty again. The comparison with 0
  // is strict on purpose: without a session the length is undefined, and the note about an empty
  // card stays away.
  return (
    <>
      <Show when={phase() === 'opening'}>
        <WaitingBubble text="正在整理这一次要回想的知识点。" />
      </Show>
      <Show when={session()?.resumed && session()!.turns.length > 0}>
        <p class="recall-note">
          接着上一场：已经讲完 {session()!.settled.length} 个知识点，剩下的从这里继续。
        </p>
      </Show>
      <Show when={session()?.knowledge.length === 0}>
        <p class="recall-note">这张卡片还没有摘要，下面也没有子节点，没有可以回想的内容。</p>
      </Show>
      <For each={session()?.turns}>{(turn) => <Turn {...turn} />}</For>
      <Show when={said()}>
        <Bubble from="learner" text={said()} />
        <WaitingBubble text="正在判你讲到哪几条" />
      </Show>
      <Show when={phase() === 'finishing'}>
        <WaitingBubble text="正在把还没想起来的几条摊开" />
      </Show>
      <Show when={grade()}>{(graded) => <RecallGradeLine grade={graded()} />}</Show>
    </>
  );
}

/**
 * A turn holds an answer and the question that follows it, not a question and its answer. The
 * opening turn has an empty answer and so begins with the coach; the order of the parts here keeps
 * the talk readable from top to bottom.
 */
function Turn(props: RecallTurn) {
  return (
    <>
      <Show when={props.answer}>
        <Bubble from="learner" text={props.answer} />
      </Show>
      <Show when={props.feedback}>
        <Bubble from="teacher" text={props.feedback} />
      </Show>
      <Show when={props.settled.length > 0}>
        <ul class="recall-settled">
          <For each={props.settled}>
            {({ title, score, ok, gap }) => (
              <li>
                <strong>{title}</strong>
                <Score of={score} />
                <Show when={ok}>
                  <p>{ok}</p>
                </Show>
                <Show when={gap}>
                  <p>{gap}</p>
                </Show>
              </li>
            )}
          </For>
        </ul>
      </Show>
      <Mistakes of={props.wrong} />
      <Show when={props.question}>
        <Bubble from="teacher" class="recall-question" text={props.question} />
      </Show>
    </>
  );
}
