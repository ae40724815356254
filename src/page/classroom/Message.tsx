import Check from 'lucide-solid/icons/check';
import { createMemo, createSignal, Match, Show, Switch } from 'solid-js';
import type { SessionMessage } from '../../shared/records/learning.ts';
import { describeNodeChanges } from '../panel/aiChanges.ts';
import { Bubble } from '../panel/Bubble.tsx';
import { ConfirmInline } from '../ui/ConfirmInline.tsx';
import type { Conversation } from './conversation.ts';
import { LearningQuizCard } from './LearningQuizCard.tsx';
import type { LearningController } from './learningSession.ts';
import { isRawTurn, openQuestion } from './messages.ts';
import { paperToSend } from './turn.ts';

interface MessageProps {
  learning: LearningController;
  conversation: Conversation;
  /** Its place in the conversation. */
  index: number;
  isLocated: boolean;
  isLeftToAi: boolean;
  collected: Readonly<Record<string, boolean>>;
  onCollect: (cardId: number, collected: boolean) => void;
}

/** One entry of a class, as the kind of thing that it is, with what can be done about it. */
export function Message(props: MessageProps) {
  const { learning } = props;
  const { talk, write } = learning;
  // A message that is taken back is shown for a moment longer.
  const message = createMemo<SessionMessage>((last) => talk().messages[props.index] ?? last!);
  const isTicked = () =>
    talk().doubts.includes(props.index) || talk().turn?.said.doubts.includes(props.index) === true;
  const answeredBy = () => {
    if (props.isLeftToAi) return 'ai';
    return learning.learningState().session?.status === 'completed' ? 'nobody' : 'learner';
  };
  const tick = () => {
    const { doubts } = talk();
    const others = doubts.filter((index) => index !== props.index);
    write({ doubts: others.length < doubts.length ? others : [...doubts, props.index] });
  };

  return (
    <div
      id={`learning-chat-message-${props.index}`}
      class="class-message"
      classList={{ located: props.isLocated, asks: openQuestion(talk().messages) === props.index }}
    >
      <Switch
        fallback={
          <Bubble
            from={message().role === 'user' ? 'learner' : 'teacher'}
            text={isRawTurn(message()) ? `\`\`\`json\n${message().content}\n\`\`\`` : message().content}
            logId={learning.loading() ? null : message().llmLogId}
            actions={<Actions {...props} message={message()} />}
          >
            <ChangesNotice learning={learning} message={message()} />
          </Bubble>
        }
      >
        <Match when={message().quiz}>
          {(quiz) => (
            <Show when={quiz().questions.length > 0}>
              <article class="bubble teacher">
                <LearningQuizCard
                  questions={quiz().questions}
                  answers={quiz().answers}
                  isInReview={talk().turn?.said.paper === props.index}
                  isNext={paperToSend(talk()) === props.index}
                  onNoticed={() => write({ noticed: [...talk().noticed, message()] })}
                  answeredBy={answeredBy()}
                  picks={talk().picks}
                  onPick={(cardId, option) => write({ picks: { ...talk().picks, [cardId]: option } })}
                  collected={props.collected}
                  onCollect={props.onCollect}
                />
                <footer>
                  <Actions {...props} message={message()} />
                </footer>
              </article>
            </Show>
          )}
        </Match>
        <Match when={message().role === 'buddy' && !message().asked}>
          <button
            type="button"
            class="class-doubt"
            classList={{ on: isTicked() }}
            aria-pressed={isTicked()}
            title="勾上这条，点发送时一起问出口"
            onClick={tick}
          >
            <span class="class-tick">
              <Show when={isTicked()}>
                <Check size={13} />
              </Show>
            </span>
            <strong>学伴</strong>
            {message().content}
          </button>
        </Match>
        <Match when={message().role === 'buddy'}>
          <Bubble from="learner" name="学伴" text={message().content} />
        </Match>
      </Switch>
    </div>
  );
}

function Actions(props: MessageProps & { message: SessionMessage }) {
  const { conversation, learning } = props;
  const [repairing, setRepairing] = createSignal(false);
  const repair = async () => {
    setRepairing(true);
    await conversation.repair(props.index);
    setRepairing(false);
  };
  return (
    <Show when={!learning.loading()}>
      <Show when={props.message.role === 'assistant' && !props.message.quiz}>
        <button
          type="button"
          title="重播这一回合的演示（逐页放映并朗读，语音沿用已合成的音频）"
          onClick={() => conversation.replay(props.index)}
        >
          ▶ 重播演示
        </button>
      </Show>
      <Show when={isRawTurn(props.message)}>
        <button
          type="button"
          title="这一段没有说成人话，点一下让老师重说一遍"
          disabled={repairing()}
          onClick={repair}
        >
          {repairing() ? '正在重说…' : '修复'}
        </button>
      </Show>
      <ConfirmInline
        title="撤回此消息及其之后的所有消息（原完整记录会另存副本）"
        confirm="确认撤回"
        onConfirm={() => conversation.recall(props.index)}
      >
        撤回
      </ConfirmInline>
    </Show>
  );
}

/** What the turn has changed on the map, as long as the learner wants to see it. */
function ChangesNotice(props: { learning: LearningController; message: SessionMessage }) {
  const [closed, setClosed] = createSignal(false);
  const sessionId = () => props.learning.learningState().session?.id ?? 0;
  const changes = () => props.message.nodeChanges?.changes ?? [];
  const { turnUndo } = props.learning;
  return (
    <Show when={changes().length > 0 && !closed()}>
      <p class="class-changes">
        已更新思维导图：
        {describeNodeChanges(changes())}
        <span>
          <Show when={turnUndo.canTakeBack(sessionId(), props.message)}>
            <button
              type="button"
              onClick={async () => {
                if (await turnUndo.takeBack(sessionId(), [props.message])) setClosed(true);
              }}
            >
              撤销
            </button>
          </Show>
          <button type="button" title="关闭提示" onClick={() => setClosed(true)}>
            关闭
          </button>
        </span>
      </p>
    </Show>
  );
}
