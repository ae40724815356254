import './agentPicker.css';
import { For, Show } from 'solid-js';
import {
  type AgentSurface,
  agentDisplayName,
  agentList,
  preferredAgentId,
  setPreferredAgent,
} from './agents.ts';

interface AgentPickerProps {
  surface: AgentSurface;
  /** "谁来上课" */
  label?: string;
  /** Who speaks in the session that is under way. */
  current?: number | null;
  class?: string;
}

/** Which tutor speaks from the next session on. */
export function AgentPicker(props: AgentPickerProps) {
  const preferred = () => preferredAgentId(props.surface);
  return (
    <div class={`agent-picker ${props.class ?? ''}`}>
      <label class="agent-picker-row">
        <span class="agent-picker-label">{props.label ?? '谁来说'}</span>
        <select
          class="form-input agent-picker-select"
          onChange={({ currentTarget: { value } }) =>
            setPreferredAgent(props.surface, value === '' ? null : Number(value))
          }
        >
          <option value="" selected={preferred() === null}>
            默认角色
          </option>
          <For each={agentList()()}>
            {(agent) => (
              <option value={agent.id} selected={agent.id === preferred()}>
                {agent.name}
              </option>
            )}
          </For>
        </select>
      </label>
      <Show when={props.current != null && props.current !== preferred()}>
        <p class="agent-picker-note">
          这一场是 {agentDisplayName(props.current!)} 在上，框里换的人要从另起一场才开始说话。
        </p>
      </Show>
    </div>
  );
}
