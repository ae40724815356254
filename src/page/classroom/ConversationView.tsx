import {
  createEffect,
  createMemo,
  createSignal,
  For,
  Match,
  on,
  onCleanup,
  onMount,
  Show,
  Switch,
} from 'solid-js';
import { Bubble, WaitingBubble } from '../panel/Bubble.tsx';
import { ChatList } from '../panel/ChatList.tsx';
import type { ChatScroller } from '../panel/scroller.ts';
import { LOCATE_SHOW_MESSAGE_EVENT } from '../slides/playback/locateEvent.ts';
import { createHostData } from '../ui/hostData.ts';
import type { WorkspaceScope } from '../workspace/scope.ts';
import { AfterClass } from './AfterClass.tsx';
import type { AiLearner } from './aiLearner.ts';
import type { Conversation } from './conversation.ts';
import type { LearningController } from './learningSession.ts';
import { Message } from './Message.tsx';
import { isOpening, isReviewOver, lastMessageStep, stepLabels, stepsDone, waitsToGoOn } from './messages.ts';
import { narratedMessage } from './narratedMessage.ts';
import { StepChips } from './StepChips.tsx';
import { TakenBack } from './TakenBack.tsx';

const LOCATED_MS = 2400;
/** As long at least the marks of a quiz are in sight. */
const MARKS_MS = 6000;

interface ConversationViewProps {
  scope: WorkspaceScope;
  learning: LearningController;
  conversation: Conversation;
  aiLearner: AiLearner;
  /** Of the lesson's plan; empty without one. */
  stepNames: readonly string[];
  fontPx: number;
  /** The learner has it before him. */
  isShown: boolean;
  /** What the learner is saying in a voice call. */
  heard: string;
}

/** What is said in a class, step by step of its lesson. */
export function ConversationView(props: ConversationViewProps) {
  const { learning, conversation } = props;
  const { talk, write, opening, away, buddyThinking, learningState } = learning;
  let scroller!: ChatScroller;

  // The step that is shown: the latest, or the one that the learner has chosen.

  const messages = createMemo(() => talk().messages);
  const labels = createMemo(() => stepLabels(props.stepNames, messages()));
  const [pinned, setPinned] = createSignal<number | null>(null);
  const step = () => pinned() ?? lastMessageStep(messages()) ?? 0;
  const listed = createMemo(() =>
    messages().flatMap((message, index) =>
      (message.step ?? step()) === step() && !isOpening(messages(), index) ? index : [],
    ),
  );
  const lessonId = createMemo(() => learningState().lesson?.id);
  const turnId = createMemo(() => talk().turn?.id);
  createEffect(on([lessonId, turnId], () => setPinned(null)));
  // Whoever hands in a quiz sees his marks, and then what the tutor says about them.
  createEffect(
    on(turnId, (id, _, handedInAt?: number) => {
      if (typeof talk().turn?.said.paper === 'number') {
        scroller.hold();
        return Date.now();
      }
      if (id) scroller.release();
      else if (handedInAt) setTimeout(scroller.release, MARKS_MS - (Date.now() - handedInAt));
    }),
  );

  // Which questions of its quizzes come back in review.

  const cardIds = createMemo(() =>
    messages()
      .flatMap(({ quiz }) => quiz?.questions.map(({ card_id }) => card_id) ?? [])
      .join(),
  );
  const collected = createHostData(
    'flashcard collected flags',
    (ids) => desktopAPI.review.collectedFlags(ids.split(',').map(Number)),
    { of: () => cardIds() || null, keepsLast: true, on: [desktopAPI.onReviewChanged] },
  );
  const collect = async (cardId: number, flag: boolean) => {
    collected.change((flags) => ({ ...flags, [cardId]: flag }));
    try {
      await desktopAPI.review.setCollected([cardId], flag);
    } catch (error) {
      console.error('Failed to set flashcard collected:', error);
      void collected.reload();
      write({
        hint: flag ? '这张没收进来，再点一次「收藏」试试' : '这张没退回，再点一次「已收藏」试试',
      });
    }
  };

  // The message of the lecture that is playing.

  const [located, setLocated] = createSignal(-1);
  createEffect(() => {
    if (located() < 0) return;
    const timer = setTimeout(setLocated, LOCATED_MS, -1);
    onCleanup(() => clearTimeout(timer));
  });
  const locate = (event: Event) => {
    const { mindmapId } = (event as CustomEvent<{ mindmapId: number | null }>).detail;
    if (!props.isShown || mindmapId !== props.scope.mm.mindmapState.mindmap?.id) return;
    const index = narratedMessage(props.scope, messages());
    if (index < 0) return;
    setLocated(index);
    show(index);
  };
  /** A message, or a part of it. */
  const show = (index: number, part = '') => {
    setPinned(messages()[index]!.step ?? null);
    requestAnimationFrame(() => {
      // Every open map may have a class of its own; the scroller knows which message is in its list.
      const elements = document.querySelectorAll(`#learning-chat-message-${index}${part}`);
      for (const element of elements) scroller.toElement(element);
    });
  };
  const overlooked = createMemo(() => talk().overlooked);
  createEffect(on(overlooked, (quiz) => quiz && show(quiz.paper, ' header')));
  onMount(() => {
    window.addEventListener(LOCATE_SHOW_MESSAGE_EVENT, locate);
    onCleanup(() => window.removeEventListener(LOCATE_SHOW_MESSAGE_EVENT, locate));
  });

  const waitingFor = () => {
    const { turn } = talk();
    // The line is down, and nobody here can know how the tutor gets on.
    if (turn?.failure || away()) return '连接断了，正在重连…';
    if (!opening() || messages().length > 0) return turn && '思考中...';
    return props.stepNames.length > 0 ? '思考中...' : '老师正在备这节课（约 1 分钟），备好即开讲';
  };

  /** What a class with a plan goes on with. */
  const ahead = () => {
    const name = labels()[learningState().session?.current_step_index ?? -1];
    return name && props.stepNames.length > 0 ? `「${name}」` : '';
  };
  /** Where the tutor has given the learner something to answer or to think about, that comes first. */
  const canGoOn = () => isReviewOver(messages()) && waitsToGoOn(messages());
  /** The learner himself has heard nothing of it. */
  const wasAttendedByAi = () =>
    learningState().session?.attended_at === null &&
    messages().some(({ role, llmLogId }) => role === 'user' && llmLogId);

  return (
    <>
      <Show when={labels().length >= 2}>
        <StepChips
          labels={labels()}
          selected={step()}
          done={stepsDone(messages())}
          onChoose={(chosen) => setPinned(chosen === step() ? null : chosen)}
          branches={props.aiLearner.job()?.branches ?? []}
          onStopBranch={props.aiLearner.stop}
        />
      </Show>
      <ChatList
        follows={[messages(), props.heard, waitingFor(), buddyThinking(), props.isShown, step()]}
        fontSize={props.fontPx}
        onScroller={(handed) => {
          scroller = handed;
        }}
      >
        <For each={listed()}>
          {(index) => (
            <Message
              learning={learning}
              conversation={conversation}
              index={index}
              isLocated={index === located()}
              isLeftToAi={props.aiLearner.isAttending()}
              collected={collected() ?? {}}
              onCollect={collect}
            />
          )}
        </For>
        <Show when={labels().length >= 2 && listed().length === 0 && !waitingFor()}>
          <p class="class-note">
            这一段还没上。{lastMessageStep(messages()) !== null && '点上面的段名，看别几段上过的话。'}
          </p>
        </Show>
        <Show when={talk().turn?.said.answer || props.heard}>
          {(words) => <Bubble from="learner" text={words()} />}
        </Show>
        <Show when={waitingFor()}>
          {(text) => (
            <WaitingBubble
              text={text()}
              onCancel={opening() ? undefined : () => void conversation.cancel()}
            />
          )}
        </Show>
        <Show when={buddyThinking()}>
          <p class="class-note">学伴在想…</p>
        </Show>
        <TakenBack learning={learning} />
        <Show when={pinned() === null && !waitingFor()}>
          <Switch>
            <Match when={learningState().session?.status === 'completed'}>
              <AfterClass courseId={learningState().session!.course_id} />
            </Match>
            <Match when={!props.aiLearner.isAttending() && wasAttendedByAi()}>
              <p class="class-note">
                这节课是替身替你上的。点「整课重播」就从头听一遍；发一句话，老师就从这里接着上。
              </p>
            </Match>
            <Match when={!props.aiLearner.isAttending() && canGoOn()}>
              <p class="class-note">讲评完了。还有疑问就接着问，没有就回复「继续」，接着上{ahead()}。</p>
            </Match>
          </Switch>
        </Show>
      </ChatList>
    </>
  );
}
