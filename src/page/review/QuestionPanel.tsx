import './questions.css';
import MessageCircleQuestion from 'lucide-solid/icons/message-circle-question-mark';
import { createEffect, createSignal, For, on, Show } from 'solid-js';
import type { ReviewMessage } from '../../shared/records/reviewQuestion.ts';
import { AgentPicker } from '../panel/AgentPicker.tsx';
import { Bubble, WaitingBubble } from '../panel/Bubble.tsx';
import { ChatList } from '../panel/ChatList.tsx';
import { Composer } from '../panel/Composer.tsx';
import { SidePanel } from '../panel/SidePanel.tsx';
import { Chip } from '../ui/Chip.tsx';
import { ErrorLine } from '../ui/ErrorLine.tsx';
import { usePhone } from '../ui/narrowScreen.ts';
import { clipOneLine } from '../ui/text.ts';
import { useVoiceInput } from '../voice/useVoiceInput.ts';
import type { WorkspaceScope } from '../workspace/scope.ts';
import { materialLabel, QuestionMaterials } from './QuestionMaterials.tsx';
import { createQuestions, type ReviewSubject } from './questions.ts';

const TITLE_CHARS = 18;

const EMPTY_TEXTS = {
  node: '还没有针对这个知识点的答疑记录。对它有疑问，直接在下方输入即可提问，AI 会带着这个知识点在导图上的笔记与刚才回想判出的缺口回答。',
  card: '还没有针对这张卡的答疑记录。对它有疑问，直接在下方输入即可提问，AI 会带着该课原文与当时的上课记录回答。',
};
const THINKING_TEXTS = {
  node: '正在结合这个知识点在导图上的笔记与回想记录思考…',
  card: '正在结合本课原文与课堂记录思考…',
};

interface QuestionPanelProps {
  scope: WorkspaceScope;
  /** Null when nothing is being reviewed. */
  subject: ReviewSubject | null;
  /** When the review was opened, in milliseconds. */
  openedAt: number;
  /** How many pixels of its edge the open panel takes from the map. */
  onInsetChange: (inset: number) => void;
}

/** Beside the map: questions on what is being reviewed, whose answers can be filed into the maps. */
export function QuestionPanel(props: QuestionPanelProps) {
  const isOpen = () => props.scope.leftPanel() === 'questions';
  return (
    <SidePanel
      name="复习答疑"
      tabTitle="展开复习答疑"
      icon={MessageCircleQuestion}
      activity="flashcards"
      settingKey="panel_review_chat"
      minW={300}
      minH={260}
      collapsed={!isOpen()}
      onCollapsedChange={(collapsed) => props.scope.openLeftPanel(collapsed ? null : 'questions')}
      onInsetChange={(inset) => isOpen() && props.onInsetChange(inset)}
    >
      <Questioning {...props} isOpen={isOpen()} />
    </SidePanel>
  );
}

function Questioning(props: QuestionPanelProps & { isOpen: boolean }) {
  const questions = createQuestions(() => props.subject);
  const { thread, draft, setDraft, asking, syncing, report } = questions;
  const [isAdding, setAdding] = createSignal(false);
  let box: HTMLTextAreaElement | undefined;
  const voice = useVoiceInput({ readDraft: draft, writeDraft: setDraft, focusInput: () => box?.focus() });
  const kind = () => props.subject?.kind ?? 'card';
  const isPhone = usePhone();
  /** On a phone the review lies behind this panel. */
  const first = () => `先${isPhone() ? '' : '在右边'}复习到一个知识点或一张卡`;

  /** What was said about a card in earlier reviews gives its answer away. */
  const isHeldBack = ({ created_at }: ReviewMessage) =>
    kind() === 'card' && props.subject?.chosen === undefined && created_at * 1000 < props.openedAt;

  createEffect(on([questions.ids, () => props.isOpen], voice.finish));

  async function ask(): Promise<void> {
    if (await questions.ask()) setAdding(false);
    box?.focus();
  }

  return (
    <>
      <header class="question-header">
        <h2>复习答疑</h2>
        <button type="button" class="btn btn-small" disabled={syncing.busy} onClick={questions.sync}>
          {syncing.busy ? '整理中…' : '用聊天记录更新导图'}
        </button>
        <AgentPicker surface="review" label="谁来答" current={questions.agentId()} />
      </header>
      <ChatList follows={[thread()?.length, asking.busy, syncing.busy, report(), props.isOpen]}>
        <Show when={(thread()?.length === 0 && !questions.asked()) || !props.subject}>
          <p class="question-hint">
            {props.subject ? EMPTY_TEXTS[kind()] : `${first()}，这里就列出针对它问过的问题。`}
          </p>
        </Show>
        <Show when={thread()?.some(isHeldBack)}>
          <p class="question-hint">以前针对这张卡问过的，答完这张卡就列在这里。</p>
        </Show>
        <For each={thread()?.filter((message) => !isHeldBack(message))}>
          {(message) => <Message {...message} />}
        </For>
        <Show when={questions.asked()}>
          <Bubble from="learner" text={questions.asked()} />
          <WaitingBubble text={THINKING_TEXTS[kind()]} />
        </Show>
        <Show when={report().reply}>
          <Bubble from="teacher" name="AI 整理说明" text={report().reply} />
        </Show>
        <Show when={report().note}>
          <p class="question-hint" role="status">
            {report().note}
          </p>
        </Show>
        <ErrorLine text={asking.error || syncing.error || thread.error} />
      </ChatList>
      <Composer
        text={draft()}
        onText={setDraft}
        placeholder={kind() === 'node' ? '针对这个知识点提问，回车发送…' : '针对当前卡提问，回车发送…'}
        busy={asking.busy}
        busyText="正在答这一问"
        disabled={!props.subject}
        onSend={ask}
        voice={voice}
        ref={(element) => {
          box = element;
        }}
        above={
          <>
            <QuestionMaterials questions={questions} isAdding={isAdding()} onAdded={() => setAdding(false)} />
            <p class="question-subject" title={props.subject?.title}>
              {props.subject
                ? `当前提问对象： ${clipOneLine(props.subject.title, TITLE_CHARS)}`
                : `${first()}，再回来提问。`}
            </p>
          </>
        }
      >
        <button
          type="button"
          class="btn btn-ghost btn-small"
          title="带一份材料一起问"
          aria-expanded={isAdding()}
          disabled={!props.subject}
          onClick={() => setAdding(!isAdding())}
        >
          材料补充
        </button>
      </Composer>
    </>
  );
}

function Message(props: ReviewMessage) {
  return (
    <Bubble
      from={props.role === 'user' ? 'learner' : 'teacher'}
      text={props.content}
      at={props.role === 'user' ? props.created_at : null}
    >
      <Show when={props.materials}>
        {(materials) => (
          <div class="question-materials">
            <For each={materials()}>
              {({ title, chars }) => <Chip title={title}>{materialLabel(title, chars)}</Chip>}
            </For>
          </div>
        )}
      </Show>
    </Bubble>
  );
}
