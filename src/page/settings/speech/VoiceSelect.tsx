import { For, Show } from 'solid-js';
import type { VoiceGroup } from '../../voice/voices.ts';

interface VoiceSelectProps {
  groups: VoiceGroup[];
  value: string;
  /** An option before all others, with an empty value. */
  none?: string;
  onChoose: (voice: string) => void;
}

export function VoiceSelect(props: VoiceSelectProps) {
  const isListed = () =>
    props.groups.some((group) => group.options.some((option) => option.value === props.value));
  return (
    <label class="form-group">
      <span>音色</span>
      <select
        class="form-input"
        disabled={props.groups.length === 0}
        onChange={(event) => props.onChoose(event.currentTarget.value)}
      >
        <Show when={props.none}>
          <option value="" selected={props.value === ''}>
            {props.none}
          </option>
        </Show>
        <For each={props.groups} fallback={<option>暂无可选音色</option>}>
          {(group) => (
            <optgroup label={group.name}>
              <For each={group.options}>
                {(option) => (
                  <option value={option.value} selected={option.value === props.value}>
                    {option.label}
                  </option>
                )}
              </For>
            </optgroup>
          )}
        </For>
        {/* A voice of another provider, or one that the service no longer names, stays chosen. */}
        <Show when={props.groups.length > 0 && props.value !== '' && !isListed()}>
          <option value={props.value} selected>
            {props.value}
          </option>
        </Show>
      </select>
    </label>
  );
}
