import { createSignal, For, Show } from 'solid-js';
import { shorten } from '../../shared/cutText.ts';
import { LlmLogDialog, LlmLogHead, Reply } from '../panel/callLog/LlmLogDialog.tsx';
import { createHostData } from '../ui/hostData.ts';
import { Modal } from '../ui/Modal.tsx';

const PROMPT_SHOWN = 80;

/** The model calls of one task, in the order in which they were made. */
export function TaskLlmLogsDialog(props: { taskId: number; onClose: () => void }) {
  const logs = createHostData(
    'call logs',
    async (taskId) => {
      const records = await desktopAPI.ai.getTaskLlmLogs(taskId);
      return records.length > 0 ? records : null;
    },
    { of: () => props.taskId },
  );
  const [shownLog, setShownLog] = createSignal<number | null>(null);

  return (
    <>
      <Modal title={`LLM 调用日志 · 任务 #${props.taskId}`} class="llm-logs-dialog" onClose={props.onClose}>
        <Reply to={logs} empty="暂无 LLM 调用日志">
          {(records) => (
            <For each={records}>
              {(log) => (
                <button type="button" class="llm-log-entry" onClick={() => setShownLog(log.id)}>
                  <LlmLogHead log={log} />
                  <span class="llm-log-prompt">{shorten(log.prompt, PROMPT_SHOWN)}</span>
                </button>
              )}
            </For>
          )}
        </Reply>
      </Modal>
      <Show when={shownLog()}>
        {(logId) => <LlmLogDialog logId={logId()} onClose={() => setShownLog(null)} />}
      </Show>
    </>
  );
}
