import ChevronRight from 'lucide-solid/icons/chevron-right';
import { For, Show } from 'solid-js';
import type {
  LessonSummary,
  PlanStatus,
  PreclassJob,
  SessionHistoryEntry,
} from '../../shared/records/learning.ts';
import { ConfirmInline } from '../ui/ConfirmInline.tsx';
import { formatShortDateTime } from '../ui/text.ts';
import { isOnStage, jobOfClass } from './aiLearner.ts';
import type { ClassActions } from './classActions.ts';

const PREPARING = { text: '备课中', hint: '老师正在备这节课，点上课会等它备完再开讲' };
export const PLAN_LABELS: Record<PlanStatus, { text: string; hint: string }> = {
  ready: { text: '已备好', hint: '这节课已经备好，点上课直接开讲' },
  drafting: PREPARING,
  reviewing: PREPARING,
  failed: { text: '需重备', hint: '上次备课没成功，点上课会重新备一次' },
  pending: { text: '待备课', hint: '点上课后老师先备这节课（约 1 分钟），备好即开讲' },
};
const TAKEN = { text: '已上完', hint: '这节课你上完了，点上课会从头再上一次' };

interface LessonRowProps {
  lesson: LessonSummary;
  /** Newest first. */
  classes: SessionHistoryEntry[];
  aiLearners: PreclassJob[];
  actions: ClassActions;
  open: boolean;
  onToggle: () => void;
}

/** A lesson, which can be begun here; opened, it shows the classes that were held on it. */
export function LessonRow(props: LessonRowProps) {
  const { actions } = props;
  const label = () => (props.lesson.is_taken ? TAKEN : PLAN_LABELS[props.lesson.plan_status]);
  const attended = () =>
    props.aiLearners
      .filter((job) => isOnStage(job) && job.lesson_id === props.lesson.id)
      .map(({ session_id }) => session_id);

  return (
    <tbody classList={{ open: props.open, taken: props.lesson.is_taken }}>
      <tr>
        <td>
          <button
            type="button"
            class="lesson-name"
            title={props.lesson.title}
            aria-expanded={props.open}
            onClick={() => props.onToggle()}
          >
            <ChevronRight size={14} />
            <span>
              第 {props.lesson.order_index + 1} 课 · {props.lesson.title}
            </span>
          </button>
        </td>
        <td>
          <span class={`plan-status ${props.lesson.plan_status}`} title={label().hint}>
            {label().text}
          </span>
        </td>
        <td>{props.classes.length}</td>
        <td class="lesson-actions">
          <button
            type="button"
            class="btn btn-small"
            classList={{ 'btn-primary': props.lesson.is_next }}
            disabled={actions.isBusy()}
            onClick={() => actions.begin(props.lesson.id)}
          >
            上课
          </button>
          <AiLearnerButton
            isOnStage={attended().length > 0}
            onStart={() => actions.sendAi(props.lesson.id)}
            onStop={() => actions.stopAi(attended())}
          />
        </td>
      </tr>
      <Show when={props.open}>
        <tr>
          <td colSpan={4} class="lesson-detail">
            <Show when={props.lesson.goal}>
              <p class="lesson-goal">学完这节课你能：{props.lesson.goal}</p>
            </Show>
            <For each={props.classes} fallback={<p class="class-note">这节课还没有会话</p>}>
              {(held) => (
                <HeldClass held={held} job={jobOfClass(props.aiLearners, held.id)} actions={actions} />
              )}
            </For>
          </td>
        </tr>
      </Show>
    </tbody>
  );
}

interface HeldClassProps {
  held: SessionHistoryEntry;
  /** The AI that attends it, or has attended it. */
  job: PreclassJob | undefined;
  actions: ClassActions;
}

function HeldClass(props: HeldClassProps) {
  const { actions } = props;
  const isActive = () => props.held.status === 'active';
  const isAttended = () => isActive() && props.job !== undefined && isOnStage(props.job);
  const statusText = () => {
    if (isAttended()) return '替身上课中';
    if (!isActive()) return '已完成';
    // Nobody has ended it, as after an AI learner.
    return props.held.is_taught ? '已讲完' : '进行中';
  };
  return (
    <div class="lesson-class">
      <span class="badge class-status" classList={{ active: isActive() }}>
        {statusText()}
      </span>
      <time>{formatShortDateTime(props.held.created_at)}</time>
      <Show when={isActive() && props.held.lesson_id}>
        {(lessonId) => (
          <AiLearnerButton
            isOnStage={isAttended()}
            disabled={actions.isBusy()}
            onStart={() => actions.sendAi(lessonId(), props.held.id)}
            onStop={() => actions.stopAi([props.held.id])}
          />
        )}
      </Show>
      <button
        type="button"
        class="btn btn-small"
        classList={{ 'btn-primary': isActive() }}
        disabled={actions.isBusy()}
        title={isAttended() ? '替身还在台上：进去看它上课，聊天框先按住' : undefined}
        onClick={() => actions.goOn(props.held.id)}
      >
        {isAttended() ? '观看' : isActive() ? '继续' : '重新上课'}
      </button>
      <Show when={!isAttended() && props.job?.message}>
        {(message) => <p class="class-note">{message()}</p>}
      </Show>
    </div>
  );
}

interface AiLearnerButtonProps {
  isOnStage: boolean;
  disabled?: boolean;
  onStart: () => void;
  onStop: () => void;
}

function AiLearnerButton(props: AiLearnerButtonProps) {
  return (
    <Show
      when={props.isOnStage}
      fallback={
        <ConfirmInline
          class="btn-small"
          confirm="让替身上课"
          harmless
          onlyFingers
          disabled={props.disabled}
          onConfirm={props.onStart}
        >
          AI替身上课
        </ConfirmInline>
      }
    >
      <button
        type="button"
        class="btn btn-ghost btn-small"
        disabled={props.disabled}
        onClick={() => props.onStop()}
      >
        停止
      </button>
    </Show>
  );
}
