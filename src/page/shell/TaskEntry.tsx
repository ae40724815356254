import Check from 'lucide-solid/icons/check';
import Clock from 'lucide-solid/icons/clock';
import Play from 'lucide-solid/icons/play';
import RotateCw from 'lucide-solid/icons/rotate-cw';
import Square from 'lucide-solid/icons/square';
import X from 'lucide-solid/icons/x';
import { Show } from 'solid-js';
import { Dynamic } from 'solid-js/web';
import type { TaskStatus, TaskSummary, TaskType } from '../../shared/records/task.ts';
import { FINISHED_TASK_STATUSES } from '../workspace/runningTasks.ts';

const TASK_TYPE_LABELS: Record<TaskType, string> = {
  generate: '生成导图',
  expand: '扩展节点',
  enrich: '补充描述',
  correct: '节点纠错',
  course_build: '课程制作',
  learning: '学习对话',
  source_map: 'source_map',
  recap: '思维导图复盘',
  exam: 'exam',
  slide_animation: '动画制作',
};

const TASK_STATUS_LABELS: Record<TaskStatus, string> = {
  pending: '等待中',
  running: '运行中',
  completed: '已完成',
  failed: '失败',
  stopped: '已停止',
  restarting: '重启中',
};

const STATUS_ICONS: Record<TaskStatus, typeof Clock> = {
  pending: Clock,
  running: Play,
  completed: Check,
  failed: X,
  stopped: Square,
  restarting: RotateCw,
};

const STOPPABLE_TYPES = ['generate', 'expand', 'enrich', 'correct'];

interface TaskEntryProps {
  task: TaskSummary;
  onStop: () => void;
  onShowLogs: () => void;
  onDelete: () => void;
}

export function TaskEntry(props: TaskEntryProps) {
  const input = () => readInput(props.task.input_params);
  const ended = () => FINISHED_TASK_STATUSES.includes(props.task.status);
  const typeLabel = () => {
    const type = props.task.task_type;
    return type === 'enrich' && input().is_question === true ? '追问' : TASK_TYPE_LABELS[type];
  };

  return (
    <article class={`task-entry ${props.task.status}`}>
      <span class="task-icon">
        <Dynamic component={STATUS_ICONS[props.task.status]} size={18} />
      </span>
      <header>
        <strong>{typeLabel()}</strong>
        <span class="task-status">{TASK_STATUS_LABELS[props.task.status]}</span>
      </header>
      <Show when={input().prompt?.trim()}>{(prompt) => <p class="task-prompt">{prompt()}</p>}</Show>
      <Show when={props.task.status === 'running'}>
        <div class="progress-bar">
          <span style={{ width: `${props.task.progress}%` }} />
        </div>
      </Show>
      <Show when={props.task.status === 'failed' && props.task.error_message}>
        <p class="error-line">{props.task.error_message}</p>
      </Show>
      <footer>
        <Show when={!ended() && STOPPABLE_TYPES.includes(props.task.task_type)}>
          <button type="button" class="btn btn-small btn-ghost" onClick={() => props.onStop()}>
            停止
          </button>
        </Show>
        <button type="button" class="btn btn-small btn-ghost" onClick={() => props.onShowLogs()}>
          日志
        </button>
        <Show when={ended()}>
          <button type="button" class="btn btn-small btn-ghost" onClick={() => props.onDelete()}>
            删除
          </button>
        </Show>
      </footer>
    </article>
  );
}

function readInput(text: string): { prompt?: string; is_question?: boolean } {
  try {
    return JSON.parse(text) ?? {};
  } catch {
    return {};
  }
}
