import './providers.css';
import { Show } from 'solid-js';
import type { ProviderType } from '../../../shared/records/provider.ts';
import { TextField } from '../../ui/TextField.tsx';

interface BaseUrlFieldProps {
  type: ProviderType;
  value: string;
  onText: (text: string) => void;
}

export function BaseUrlField(props: BaseUrlFieldProps) {
  return (
    <div class="base-url-field">
      <TextField
        label="Base URL（可选）"
        value={props.value}
        onText={props.onText}
        placeholder="https://api.example.com/v1"
      />
      <Show when={props.type === 'openai'}>
        <small>类型「OpenAI」只连官方地址，不看这一栏；要连别的地址，类型请选「Custom」。</small>
      </Show>
    </div>
  );
}
