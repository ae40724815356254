import './taskCenter.css';
import X from 'lucide-solid/icons/x';
import { createSignal, Show } from 'solid-js';
import { closeOnBack } from '../ui/backButton.ts';
import { ErrorLine } from '../ui/ErrorLine.tsx';
import { IconButton } from '../ui/IconButton.tsx';
import { LongList } from '../ui/LongList.tsx';
import { onDemand } from '../ui/onDemand.tsx';
import { TaskEntry } from './TaskEntry.tsx';
import { createTaskList } from './taskList.ts';

const TaskLlmLogsDialog = onDemand(async () => (await import('./TaskLlmLogsDialog.tsx')).TaskLlmLogsDialog);

export function TaskCenterPanel(props: { onClose: () => void }) {
  const tasks = createTaskList();
  const [logsOf, setLogsOf] = createSignal<number | null>(null);

  closeOnBack(() => props.onClose());

  return (
    <aside class="task-center floating" aria-label="任务中心">
      <header>
        <h2>任务中心</h2>
        <IconButton class="close-btn" label="关闭" onClick={props.onClose}>
          <X size={18} />
        </IconButton>
      </header>
      <ErrorLine text={tasks.error()} />
      <div class="task-list">
        <LongList each={tasks.ids() ?? []} within=".task-list">
          {(id) => (
            <Show when={tasks.find(id)}>
              {(task) => (
                <TaskEntry
                  task={task()}
                  onStop={() => tasks.stop(id)}
                  onShowLogs={() => setLogsOf(id)}
                  onDelete={() => tasks.remove(id)}
                />
              )}
            </Show>
          )}
        </LongList>
        <Show when={tasks.ids()?.length === 0}>
          <p class="empty-state">暂无任务</p>
        </Show>
      </div>
      <Show when={logsOf()}>
        {(taskId) => <TaskLlmLogsDialog taskId={taskId()} onClose={() => setLogsOf(null)} />}
      </Show>
    </aside>
  );
}
