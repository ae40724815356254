/*
 * Lays out a running class and connects its parts. One learning controller, created here, is
 * shared by the conversation, the answer box and the AI learner, so a quote written in the source
 * view turns up in the answer box. The lesson plan is loaded here as well, because the
 * conversation needs its step names while the plan pane shows it whole. The view signal decides
 * which pane is in front, and effects set it back to the chat when the lesson changes or a message
 * is sent.
 */
import ChevronLeft from 'lucide-solid/icons/chevron-left';
import { createEffect, createMemo, createSignal, on, Show } from 'solid-js';
import { FontSizeStepper, useFontSizeSetting } from '../panel/FontSizeStepper.tsx';
import { LectureLine } from '../slides/playback/dock/LectureLine.tsx';
import { ConfirmInline } from '../ui/ConfirmInline.tsx';
import { isFinger } from '../ui/finger.ts';
import { createHostData } from '../ui/hostData.ts';
import { IconButton } from '../ui/IconButton.tsx';
import { usePoll } from '../ui/poll.ts';
import { Tabs } from '../ui/Tabs.tsx';
import { VoiceCallBar } from '../voice/call/VoiceCallBar.tsx';
import type { VoiceCall } from '../voice/call/voiceCall.ts';
import type { Workspace } from '../workspace/workspace.ts';
import { AnswerBox } from './AnswerBox.tsx';
import { followAiLearner } from './aiLearner.ts';
import { ConversationView } from './ConversationView.tsx';
import { catchUp } from './catchUp.ts';
import type { Conversation } from './conversation.ts';
import { HintLine } from './HintLine.tsx';
import { LessonPlanPane } from './LessonPlanPane.tsx';
import { useLearningSession } from './learningSession.ts';
import { isTeacherTurn } from './messages.ts';
import { SourceTextReader } from './SourceTextReader.tsx';

/**
 * The source and plan tabs are offered only while there is a lesson; the chat is there without
 * one.
 */
type View = 'chat' | 'source' | 'plan';

interface ClassRoomProps {
  ws: Workspace;
  conversation: Conversation;
  call: VoiceCall;
  /** The panel is open. */
  isOpen: boolean;
  onGenerateMap: (sourceText: string, title: string) => void;
}

/** A class that is held: its lesson, what is said in it, its source and its plan. */
export function ClassRoom(props: ClassRoomProps) {
  const { scope } = props.ws;
  // Read once at setup, like the scope: a different conversation or workspace needs a new
  // ClassRoom.
  const { conversation } = props;
  const learning = useLearningSession(scope);
  const { learningState, talk, write, loading } = learning;
  catchUp(learning);
  const aiLearner = followAiLearner(learning);
  // Gives the stop function itself, or undefined while no AI attends; AnswerBox closes or opens
  // according to which it gets.
  const stopAi = () => (aiLearner.isAttending() ? aiLearner.stop : undefined);
  const font = useFontSizeSetting('font_learning_chat_size');
  const [view, setView] = createSignal<View>('chat');
  // Filled through AnswerBox's ref, and again whenever that box is mounted anew after a voice
  // call.
  let box!: HTMLTextAreaElement;

  const lesson = createMemo(() => learningState().lesson);
  // A memo of the id alone, so a new lesson object with the same id does not count as a change of
  // lesson for what depends on it.
  const lessonId = createMemo(() => lesson()?.id);
  const plan = createHostData('lesson plan', (id) => desktopAPI.learning.getLessonPlanView(id), {
    of: lessonId,
  });
  // Tracks the lesson object rather than its id, so the plan is fetched again when the same lesson
  // is updated. `defer` leaves out the first run.
  createEffect(on(lesson, () => void plan.reload(), { defer: true }));
  // Polls only while the view has arrived with a null plan. Before it arrives, `plan()?.plan` is
  // undefined, which the strict comparison does not take for null.
  usePoll(3000, plan.reload, () => plan()?.plan === null);
  // Source and plan belong to one lesson, so another lesson starts in the chat again.
  createEffect(on(lessonId, () => setView('chat')));

  const askAbout = (quote: string) => {
    write({ quote });
    setView('chat');
    // The focus moves only after the code that is running now has finished, including the switch
    // of views.
    queueMicrotask(() => box.focus());
  };
  /** After a lecture one goes on typing; on a phone the keyboard would cover what was said. */
  const isToAnswer = () => props.isOpen && scope.foreground() && !scope.playback.active();
  // Leaves the focus alone when it is already in an input or textarea, so that typing elsewhere is
  // not interrupted.
  const takeFocus = (isNow: boolean) => {
    const isWriting = document.activeElement?.matches('input, textarea');
    if (isNow && !isWriting && !isFinger()) box.focus();
  };
  // The memo makes the effect run only when the combined answer flips, not at each change of its
  // three sources: a lecture that ends turns it from false to true, and the box takes the focus.
  // With `defer`, mounting alone does not move the focus.
  createEffect(on(createMemo(isToAnswer), takeFocus, { defer: true }));
  // An empty title falls back as well as a missing one, since `||` is used.
  const title = () => lesson()?.title || '上课';

  // The conversation stays mounted and is only made inert behind the other views, while source and
  // plan are created each time they are chosen. During a voice call the answer box is replaced by
  // the call bar, which is shown only while the panel is open.
  return (
    <>
      <header class="class-header">
        <IconButton label="返回课程列表" onClick={learning.resetLearningState}>
          <ChevronLeft size={18} />
        </IconButton>
        <div>
          <h2 title={title()}>{title()}</h2>
          <Show when={lesson()}>{(taught) => <small>第 {taught().order_index + 1} 课</small>}</Show>
        </div>
        <ConfirmInline
          class="btn-small"
          title="结束这一课，它今天就记为已上完"
          confirm="确认下课"
          harmless
          onlyFingers
          outlined
          onConfirm={conversation.endClass}
        >
          下课
        </ConfirmInline>
      </header>
      <div class="class-bar">
        <Tabs
          label="上课的内容"
          tabs={[
            { id: 'chat', label: '对话' },
            ...(lesson()
              ? ([
                  { id: 'source', label: '原文' },
                  { id: 'plan', label: '教案' },
                ] as const)
              : []),
          ]}
          value={view()}
          onChoose={setView}
        />
        <Show when={!loading() && talk().messages.some(isTeacherTurn)}>
          <button
            type="button"
            class="btn btn-ghost btn-small"
            title="把这节课老师讲过的每一次讲解连着放一遍，进度条上点哪一次就从那一次念下去"
            onClick={conversation.replayLesson}
          >
            整课重播
          </button>
        </Show>
        <FontSizeStepper size={font.size()} step={font.step} />
      </div>
      <HintLine text={talk().hint} onClose={() => write({ hint: '', failure: '' })} />
      {/* The other views lie over the conversation, which keeps its place. */}
      <div class="class-views">
        <div class="class-view" inert={view() !== 'chat'}>
          <ConversationView
            scope={scope}
            learning={learning}
            conversation={conversation}
            aiLearner={aiLearner}
            stepNames={plan()?.plan?.steps.map(({ name }) => name) ?? []}
            fontPx={font.size()}
            isShown={props.isOpen && view() === 'chat'}
            heard={props.call.active() ? props.call.hisLine() : ''}
          />
        </div>
        <Show when={view() === 'source' && lessonId()}>
          {(id) => (
            <SourceTextReader
              lessonId={id()}
              fontPx={font.size()}
              onQuoteAsk={askAbout}
              onGenerateMap={props.onGenerateMap}
              generating={props.ws.sourceMapGenerating()}
            />
          )}
        </Show>
        <Show when={view() === 'plan' && lesson()}>
          <LessonPlanPane view={plan} fontPx={font.size()} />
        </Show>
      </div>
      <LectureLine playback={scope.playback} onShow={() => scope.openLeftPanel(null)} />
      <Show when={!props.call.active()} fallback={props.isOpen && <VoiceCallBar call={props.call} />}>
        <AnswerBox
          learning={learning}
          isOpen={props.isOpen}
          onStopAi={stopAi()}
          ref={(element) => {
            box = element;
          }}
          onSend={() => {
            // The answer box is also usable from the source and plan views, so the chat is brought
            // forward before sending, and the learner sees the message and its reply.
            setView('chat');
            void conversation.send();
          }}
          onCall={props.call.start}
        />
      </Show>
    </>
  );
}
