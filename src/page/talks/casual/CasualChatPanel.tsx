/*
 * Draws the side panel for free talk beside the map and joins the chat, dictation, voice call and
 * lecture line in it. The chat object made here holds the session, messages, draft and outcome of
 * the last filing; the panel itself keeps only which of three views is shown. Typed words go from
 * the Composer through send, spoken ones from the call through reply, and both end in chat.send,
 * so they land in the same session. Effects tie this to the map: closing the panel stops voice and
 * call, another session turns back to the talk, and a finished filing reveals its first changed
 * card.
 */
import './casual.css';
import MessagesSquare from 'lucide-solid/icons/messages-square';
import { createEffect, createMemo, createSignal, For, Match, on, Show, Switch } from 'solid-js';
import { AgentPicker } from '../../panel/AgentPicker.tsx';
import { describeNodeChanges } from '../../panel/aiChanges.ts';
import { Bubble, WaitingBubble } from '../../panel/Bubble.tsx';
import { ChatList } from '../../panel/ChatList.tsx';
import { Composer } from '../../panel/Composer.tsx';
import { FontSizeStepper, useFontSizeSetting } from '../../panel/FontSizeStepper.tsx';
import { SidePanel } from '../../panel/SidePanel.tsx';
import { LectureLine } from '../../slides/playback/dock/LectureLine.tsx';
import { lectureInCall } from '../../slides/playback/lectureSpeech.ts';
import { ConfirmInline } from '../../ui/ConfirmInline.tsx';
import { ErrorLine } from '../../ui/ErrorLine.tsx';
import { VoiceCallBar } from '../../voice/call/VoiceCallBar.tsx';
import { createVoiceCall } from '../../voice/call/voiceCall.ts';
import { useVoiceInput } from '../../voice/useVoiceInput.ts';
import type { Workspace } from '../../workspace/workspace.ts';
import { ChatSessionList } from './ChatSessionList.tsx';
import { type CasualChat, createCasualChat } from './casualChat.ts';
import { LessonPicker } from './LessonPicker.tsx';

interface CasualChatPanelProps {
  ws: Workspace;
  /** How many pixels of its edge the open panel takes from the map. */
  onInsetChange: (inset: number) => void;
  /** Brings a card into view. */
  onReveal: (nodeId: string) => void;
}

/** Free talk beside the map, with all that was said before, and the way to file it. */
export function CasualChatPanel(props: CasualChatPanelProps) {
  const { scope, mindmapId } = props.ws;
  const isOpen = () => scope.leftPanel() === 'talk';
  const chat = createCasualChat(mindmapId, scope);
  const { session, messages } = chat;
  const font = useFontSizeSetting('font_casual_chat_size');
  // The three views take turns in the middle of the panel. The Composer below them stays in place,
  // so whatever starts from there has to turn back to 'talk' for its progress to be seen.
  const [view, setView] = createSignal<'talk' | 'chats' | 'lessons'>('talk');
  // The panel is not the only writer of the draft: the chat puts a question back into it when no
  // answer came.
  const { text: draft, write: setDraft } = chat.draft;
  // Set by the Composer's ref, so there is no element yet while this function body runs; it may be
  // read only from callbacks that run later.
  let box!: HTMLTextAreaElement;

  const voice = useVoiceInput({ readDraft: draft, writeDraft: setDraft, focusInput: () => box.focus() });
  const call = createVoiceCall({
    greeting: () => lectureInCall(scope.playback),
    agentId: () => session()?.agent_id ?? null,
    // The call needs the answer as text, so each outcome other than 'sent' has to become an error
    // with words for the learner. A plain return there would hand the call an empty answer.
    async reply(heard) {
      const sent = await chat.send(heard);
      // Takes the last message for the answer, which relies on send having added it before its
      // promise resolves.
      if (sent === 'sent') return messages().at(-1)!.content;
      if (sent === 'overtaken') throw new Error('这一句不等了，再说一遍就行。');
      throw new Error(chat.error() || '这一句没能发出去，再说一遍或打字发。');
    },
  });

  createEffect(
    on(isOpen, (open) => {
      // The effect also runs once on mount. A panel that starts open loads its chat at once, and
      // one that starts closed runs the other branch before anything was begun.
      if (open) {
        void chat.open();
        // Waits for the current update to end, so that the text box is in place when it gets the
        // focus.
        queueMicrotask(() => box.focus());
      } else {
        // A closed panel must not go on listening, hence both ways of speaking end here.
        voice.finish();
        call.end();
      }
    }),
  );
  // An answer that comes, or a new name, leaves the reader where he is.
  const openId = createMemo(() => session()?.id);
  // The memo passes on a change only when the id differs. A session object that is replaced under
  // the same id therefore does not throw the reader out of the chats or lessons.
  createEffect(on(openId, () => setView('talk')));
  createEffect(
    on(chat.landed, (filed) => {
      // Only the first change is brought into view, and a filing that changed nothing moves
      // nothing. The number becomes a string because the map keeps its nodes under string ids.
      if (filed?.changes[0]) revealWhenThere(String(filed.changes[0].nodeId));
    }),
  );

  /** The host's word of new cards can come after its answer. */
  function revealWhenThere(nodeId: string): void {
    // Looks every 80 ms for at most 1500 ms. A card that comes after 200 ms is revealed at the
    // tick near 240 ms; if it never comes, the first tick at or past the limit calls onReveal all
    // the same, so that callback must cope with an id the map does not hold.
    const until = Date.now() + 1500;
    const timer = setInterval(() => {
      if (!scope.mm.mindmapState.nodes.has(nodeId) && Date.now() < until) return;
      clearInterval(timer);
      props.onReveal(nodeId);
    }, 80);
  }

  async function send(): Promise<void> {
    const text = draft();
    // The box is emptied before the wait, so the words show only as a waiting question and can't
    // be sent twice from the draft.
    setDraft('');
    setView('talk');
    // Only 'failed' brings the words back. After 'overtaken' they stay out of the draft, since
    // that exchange may still be stored in its own chat.
    if ((await chat.send(text)) === 'failed') setDraft(text);
  }

  return (
    <SidePanel
      name="随聊"
      tabTitle="展开随聊面板"
      icon={MessagesSquare}
      tabPlace={1}
      activity="talk"
      settingKey="panel_casual_chat"
      class="casual-panel"
      minW={280}
      minH={260}
      collapsed={!isOpen()}
      onInsetChange={(inset) => isOpen() && props.onInsetChange(inset)}
      onCollapsedChange={(collapsed) => scope.openLeftPanel(collapsed ? null : 'talk')}
    >
      <header>
        <h2 title={session()?.title}>{session()?.title || '随聊'}</h2>
        <button
          type="button"
          class="btn btn-ghost btn-small"
          aria-pressed={view() === 'chats'}
          title="看聊过的每一段，点开哪段就看哪段"
          onClick={() => setView(view() === 'chats' ? 'talk' : 'chats')}
        >
          会话
        </button>
        <button
          type="button"
          class="btn btn-ghost btn-small"
          title="重新开一段，这段留在会话里随时回看"
          disabled={chat.busy()}
          onClick={chat.startNew}
        >
          新会话
        </button>
      </header>
      <div class="casual-bar">
        <AgentPicker surface="casual" label="和谁聊" current={session()?.agent_id} />
        <LessonBar chat={chat} onChoose={() => setView('lessons')} />
        <FontSizeStepper size={font.size()} step={font.step} />
      </div>
      <Switch>
        <Match when={view() === 'chats'}>
          <ChatSessionList chat={chat} onPick={() => setView('talk')} />
        </Match>
        <Match when={view() === 'lessons'}>
          <LessonPicker
            current={session()?.lesson_id ?? null}
            onPick={(lessonId) => {
              // The view turns back without waiting for the lesson to be attached.
              setView('talk');
              void chat.attachLesson(lessonId);
            }}
            onClose={() => setView('talk')}
          />
        </Match>
        <Match when={view() === 'talk'}>
          <ChatList
            follows={[messages(), chat.asked(), chat.filing(), chat.error(), isOpen(), call.hisLine()]}
            fontSize={font.size()}
          >
            <Show when={messages().length === 0 && !chat.busy()}>
              <p class="casual-note">想到哪一句就问哪一句，图上有的、图上没写明的都能问。</p>
            </Show>
            <For each={messages()}>
              {(message) => (
                <Bubble
                  from={message.role === 'user' ? 'learner' : 'teacher'}
                  text={message.content}
                  at={message.at}
                  logId={message.llmLogId}
                />
              )}
            </For>
            <Show when={chat.asked() || (call.active() && call.hisLine())}>
              {(words) => <Bubble from="learner" text={words()} />}
            </Show>
            <Show when={chat.asked()}>
              <WaitingBubble text="在想…" onCancel={() => setDraft(chat.abandon())} />
            </Show>
            <Show when={chat.filing()}>
              <WaitingBubble text="正在整理这一段…" />
            </Show>
            <ErrorLine text={chat.error()} />
          </ChatList>
        </Match>
      </Switch>
      <FiledNote chat={chat} canUndo={scope.modelSteps.canTakeBack} />
      <LectureLine playback={scope.playback} onShow={() => scope.openLeftPanel(null)} />
      <Show when={!call.active()} fallback={<VoiceCallBar call={call} />}>
        <Composer
          ref={(element) => {
            // The Composer is taken away during a call and built anew afterwards, so this runs
            // again and keeps box on the element in use.
            box = element;
          }}
          text={draft()}
          onText={setDraft}
          placeholder="想问什么，写在这里"
          busy={chat.busy()}
          busyText="正在想这一句"
          onSend={send}
          voice={voice}
          onCall={() => {
            // Dictation ends first, because the active call replaces the Composer and with it the
            // controls of the dictation.
            voice.finish();
            call.start();
          }}
        >
          <Show when={messages().length > 0}>
            <ConfirmInline
              class="btn-small"
              title="把这段里还没记到图上的那几句收进导图"
              confirm="整理进导图"
              confirmTitle="这段里说清楚的地方记到图上，聊过的话一句不动"
              harmless
              disabled={chat.busy()}
              onConfirm={() => {
                // The bubble that tells of a running filing exists only in the talk view.
                setView('talk');
                void chat.finish();
              }}
            >
              整理进导图
            </ConfirmInline>
          </Show>
        </Composer>
      </Show>
    </SidePanel>
  );
}

function LessonBar(props: { chat: CasualChat; onChoose: () => void }) {
  // A function rather than a value, so that the bar follows the session. With no session or no
  // lesson title it yields nothing, and the button for adding a lesson appears instead of the two
  // for changing and removing it.
  const title = () => props.chat.session()?.lesson_title;
  return (
    <div class="casual-lesson">
      <Show
        when={title()}
        fallback={
          <button
            type="button"
            class="btn btn-ghost btn-small"
            title="把某一节课的教材和教案带进这段聊天，一起聊那一课"
            onClick={() => props.onChoose()}
          >
            加课程
          </button>
        }
      >
        <span title={title()}>聊这节课：{title()}</span>
        <button
          type="button"
          class="btn btn-ghost btn-small"
          title="换成另一节课"
          onClick={() => props.onChoose()}
        >
          换一课
        </button>
        <button
          type="button"
          class="btn btn-ghost btn-small"
          title="回到只靠历次记忆聊，不带教材和教案"
          onClick={() => props.chat.attachLesson(null)}
        >
          不聊这节课
        </button>
      </Show>
    </div>
  );
}

/** What has come of the last filing, until the talk goes on. */
function FiledNote(props: { chat: CasualChat; canUndo: (version: number) => boolean }) {
  // Read only inside the Show on filed() below, which is why the value can be asserted. Changes
  // come first; with none, pending decides between two reasons: 0 means there were no unfiled
  // words left, while 4, say, means that there were some but nothing in them belonged on the map.
  const told = () => {
    const { changes, pending } = props.chat.filed()!;
    if (changes.length > 0) return `已整理进导图：${describeNodeChanges(changes)}`;
    return pending === 0
      ? '这一段说过的话都记过了，接着聊，再说几句就能再整理。'
      : '这一段里没有要记到图上的东西。';
  };
  return (
    <Show when={props.chat.filed()}>
      {(filed) => (
        <div class="casual-filed" role="status">
          <p>{told()}</p>
          <Show when={filed().changes.length > 0 && props.canUndo(filed().version)}>
            <button
              type="button"
              class="btn btn-small"
              title="撤掉这几处改动，图上回到整理之前；这些话还在这段会话里"
              onClick={props.chat.undoFiling}
            >
              撤销
            </button>
          </Show>
          <button
            type="button"
            class="btn btn-ghost btn-small"
            title="留下这几处改动，只关掉这一条"
            onClick={props.chat.closeFiled}
          >
            关闭
          </button>
        </div>
      )}
    </Show>
  );
}
