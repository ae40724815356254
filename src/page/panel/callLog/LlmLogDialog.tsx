/*
 * Fetches one logged call by its id and lays it out in a modal. The answer of the host passes
 * through Reply, which chooses between the value, a loading note, an error and a note that nothing
 * is there. Only a record that has arrived gets to the view with its head, token usage, prompt and
 * response.
 */
import './llmLogs.css';
import { type JSX, Match, Show, Switch } from 'solid-js';
import { CALL_LOG_DAYS, type LlmLogRecord } from '../../../shared/records/llmLog.ts';
import { ErrorLine } from '../../ui/ErrorLine.tsx';
import { createHostData, type HostData } from '../../ui/hostData.ts';
import { Modal } from '../../ui/Modal.tsx';
import { formatDateTime } from '../../ui/text.ts';
import { JsonViewer } from './JsonViewer.tsx';
import { formatCallDuration, formatTokenUsage, LLM_LOG_STATUS_LABELS, tryParseJsonObject } from './llmLog.ts';

/** One logged model call: what was sent and what came back. */
export function LlmLogDialog(props: { logId: number; onClose: () => void }) {
  // The id is passed as a function, so it is read from the props whenever that is called and not
  // just once here.
  const log = createHostData('call log', (id) => desktopAPI.ai.getLlmLog(id), { of: () => props.logId });
  return (
    <Modal title="模型调用日志" class="llm-log-dialog" onClose={props.onClose}>
      <Reply to={log} empty={`这条日志已经不在了：调用记录只保留 ${CALL_LOG_DAYS} 天。`}>
        {(record) => <LlmLogView log={record} />}
      </Reply>
    </Modal>
  );
}

/**
 * Parts without text are left out together with their headings: an empty usage, a missing error
 * message, an empty response. A response that parses to an object or array becomes a tree, even an
 * empty one, since {} is truthy. For others, such as 42 or JSON that is cut off, the parser
 * returns null and the raw text is shown.
 */
function LlmLogView(props: { log: LlmLogRecord }) {
  return (
    <div class="llm-log">
      <LlmLogHead log={props.log} />
      <Show when={formatTokenUsage(props.log)}>{(usage) => <p class="llm-log-usage">{usage()}</p>}</Show>
      <Show when={props.log.status === 'failed' && props.log.error_message}>
        <p class="error-line">{props.log.error_message}</p>
      </Show>
      <h3 class="llm-log-section">Prompt</h3>
      <pre class="llm-log-text">{props.log.prompt}</pre>
      <Show when={props.log.response}>
        {(response) => (
          <>
            <h3 class="llm-log-section">Response</h3>
            <Show
              when={tryParseJsonObject(response())}
              fallback={<pre class="llm-log-text">{response()}</pre>}
            >
              {(value) => <JsonViewer value={value()} />}
            </Show>
          </>
        )}
      </Show>
    </div>
  );
}

/** Also the first line of a call in a list. */
export function LlmLogHead(props: { log: LlmLogRecord }) {
  // The status serves both as a CSS class and as the key of its label, so renaming one touches the
  // styles as well.
  return (
    <header class="llm-log-head">
      <span class={`badge llm-log-status ${props.log.status}`}>
        {LLM_LOG_STATUS_LABELS[props.log.status]}
      </span>
      <span class="llm-log-model">
        {props.log.provider_name} · {props.log.model_id}
      </span>
      <span>{formatCallDuration(props.log.duration_ms)}</span>
      <time>{formatDateTime(props.log.created_at)}</time>
    </header>
  );
}

interface ReplyProps<T> {
  to: HostData<T | null>;
  /** Said when there is nothing to show. */
  empty: string;
  children: (value: T) => JSX.Element;
}

/** What the host has answered, or why there is nothing yet. */
export function Reply<T>(props: ReplyProps<T>) {
  // The first match wins, so the order matters: a value that is there goes before loading, and
  // loading before an error. A null that is neither loading nor failed matches nothing and gets
  // the empty note. The test is for truthiness, so 0 or '' would end there too.
  return (
    <Switch fallback={<p class="llm-log-note">{props.empty}</p>}>
      <Match when={props.to()}>{(value) => props.children(value() as T)}</Match>
      <Match when={props.to.loading}>
        <p class="llm-log-note">加载中…</p>
      </Match>
      <Match when={props.to.error}>
        <ErrorLine text={props.to.error} />
      </Match>
    </Switch>
  );
}
