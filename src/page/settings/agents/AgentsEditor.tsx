import './agents.css';
import { createSignal, For, Show } from 'solid-js';
import { agentList } from '../../panel/agents.ts';
import { ErrorLine } from '../../ui/ErrorLine.tsx';
import { AgentForm } from './AgentForm.tsx';
import { draftOf, NEW_AGENT } from './drafts.ts';

/** The tutors: their list, and the chosen one's name, character and voice. */
export function AgentsEditor() {
  const agents = agentList();
  const [chosenId, setChosenId] = createSignal(NEW_AGENT);

  return (
    <div class="settings-columns">
      <nav class="settings-list sheet" aria-label="Agent列表">
        <header class="agents-head">
          <h3>Agent列表</h3>
          <Show when={agents()?.length}>
            <button type="button" class="btn btn-ghost btn-small" onClick={() => setChosenId(NEW_AGENT)}>
              新建
            </button>
          </Show>
        </header>
        <For
          each={agents()}
          fallback={<p class="agents-none">{agents.loading ? '加载中…' : '还没有创建'}</p>}
        >
          {(agent) => (
            <button
              type="button"
              class="settings-entry"
              classList={{ active: agent.id === chosenId() }}
              aria-current={agent.id === chosenId() ? 'true' : undefined}
              onClick={() => setChosenId(agent.id)}
            >
              <span>{agent.name}</span>
              <Show when={draftOf(agent.id)}>
                <span class="settings-changed">没保存</span>
              </Show>
            </button>
          )}
        </For>
        <ErrorLine text={agents.error} />
      </nav>
      <AgentForm
        id={chosenId()}
        stored={agents()?.find((agent) => agent.id === chosenId())}
        onChoose={setChosenId}
      />
    </div>
  );
}
