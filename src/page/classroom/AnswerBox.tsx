/*
 * Wraps the shared Composer for a class: the draft, quote and teaching mode are read from the
 * controller's `talk()` and changed through `write`, so the component keeps no copy of them. Voice
 * input edits the same draft as typing does. Sending and calling are left to the parent. The box
 * closes when the lesson is completed or while an AI attends in the learner's place.
 */
import X from 'lucide-solid/icons/x';
import { createEffect, Show } from 'solid-js';
import { Composer } from '../panel/Composer.tsx';
import { Choices } from '../ui/Choices.tsx';
import { IconButton } from '../ui/IconButton.tsx';
import { useVoiceInput } from '../voice/useVoiceInput.ts';
import type { LearningController } from './learningSession.ts';
import { GO_ON, waitsToGoOn } from './messages.ts';
import { canSend, paperToSend, sendNote } from './turn.ts';

interface AnswerBoxProps {
  learning: LearningController;
  isOpen: boolean;
  /** Stops the AI that sits in the learner's seat; absent while nobody does. */
  onStopAi?: () => void;
  ref: (box: HTMLTextAreaElement) => void;
  onSend: () => void;
  /** Begins a voice call. */
  onCall: () => void;
}

/** Where the learner answers: in words, with a passage of the source, with a classmate's question or with a quiz. */
export function AnswerBox(props: AnswerBoxProps) {
  // Taken from the props once, at setup. The members are accessors, so their values stay reactive,
  // but a different controller passed in later would not be noticed.
  const { learningState, talk, write, loading } = props.learning;
  let box!: HTMLTextAreaElement;
  const voice = useVoiceInput({
    readDraft: () => talk().draft,
    writeDraft: (draft) => write({ draft }),
    focusInput: () => box.focus(),
  });
  // Finishes voice input as soon as the panel is closed, so that it does not go on writing into a
  // draft that is out of sight.
  createEffect(() => props.isOpen || voice.finish());

  const isOver = () => learningState().session?.status === 'completed';
  // The presence of `onStopAi` is itself the sign that an AI is attending, so the parent must pass
  // undefined when none is.
  const isClosed = () => props.onStopAi !== undefined || isOver();
  // The first case that applies wins, so the order sets the priority: reasons why the box is
  // closed come before a quote, then doubts, then a quiz paper, and the plain prompts come last.
  const placeholder = () => {
    if (props.onStopAi) return '替身正在上课，要自己发言先点上方的「停止」';
    if (isOver()) return '这节课上完了。还想接着问，就在课程列表里点开这一课，再点「重新上课」';
    if (talk().quote) return '针对引用内容提问…';
    if (talk().doubts.length > 0) return `再补一句，或直接发送这 ${talk().doubts.length} 条疑问`;
    // Asked with an empty draft, because a placeholder is seen only while nothing is typed.
    if (paperToSend({ ...talk(), draft: '' }) !== null) return '点发送就交上面这份卷子，想补一句话写在这里';
    if (!waitsToGoOn(talk().messages)) return '输入你的回答...';
    return talk().examining
      ? `老师在出随堂测验的题，想先往下上就写「${GO_ON}」`
      : `点发送就是回复「${GO_ON}」，想说别的写在这里`;
  };

  return (
    <Composer
      ref={(element) => {
        // The element is kept here for voice input to focus, and also handed to the parent, which
        // moves the focus on its own occasions.
        box = element;
        props.ref(element);
      }}
      text={talk().draft}
      onText={(draft) => write({ draft })}
      placeholder={placeholder()}
      busy={loading()}
      busyText="老师正在接这一回合"
      disabled={isClosed()}
      canSendEmpty={canSend(talk())}
      onSend={props.onSend}
      voice={voice}
      onCall={props.onCall}
      note={isClosed() || loading() ? '' : sendNote(talk())}
      above={
        <>
          <Show when={props.onStopAi}>
            {(stop) => (
              <p class="class-band">
                AI 正在替你上这节课，它说的话会自己出现在这里。
                <button type="button" class="btn btn-small" onClick={() => stop()()}>
                  停止
                </button>
              </p>
            )}
          </Show>
          <Show when={talk().quote}>
            <blockquote class="class-quote">
              <span>引用原文</span>
              <p>{talk().quote}</p>
              <IconButton label="移除引用" onClick={() => write({ quote: '' })}>
                <X size={14} />
              </IconButton>
            </blockquote>
          </Show>
        </>
      }
    >
      <Choices
        label="这一回合怎么讲"
        options={[
          ['explain', '直接讲解', '这一回合把疑问直接讲透，对你自己写的消息也生效'],
          ['guide', '引导我自己想', '先不给答案，用问题引到你自己想出来'],
        ]}
        value={talk().teachMode}
        disabled={isClosed()}
        onChoose={(teachMode) => write({ teachMode })}
      />
    </Composer>
  );
}
