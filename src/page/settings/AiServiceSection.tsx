import { Show } from 'solid-js';
import type { AiServiceMode, BuiltinStatus } from '../../shared/records/builtin.ts';
import { Choices } from '../ui/Choices.tsx';
import { ErrorLine } from '../ui/ErrorLine.tsx';
import { BuiltinStatusPanel } from './account/BuiltinStatusPanel.tsx';
import { ProviderSettings } from './providers/ProviderSettings.tsx';

const AI_SERVICE_MODES: [AiServiceMode, string][] = [
  ['builtin', '内置AI服务'],
  ['custom', '自定义AI服务'],
];

export type AiServiceState = Pick<BuiltinStatus, 'mode'>;

interface AiServiceSectionProps {
  /** A new record after every switch, also to the mode that holds already. */
  service: AiServiceState;
  switching: boolean;
  error: string;
  onSwitch: (mode: AiServiceMode) => void;
}

export function AiServiceSection(props: AiServiceSectionProps) {
  return (
    <>
      <section class="settings-card sheet">
        <h2>服务来源</h2>
        <Choices
          label="服务来源"
          options={AI_SERVICE_MODES}
          value={props.service.mode}
          disabled={props.switching}
          onChoose={props.onSwitch}
        />
        <ErrorLine text={props.error} />
      </section>
      <Show
        keyed
        when={props.service.mode === 'builtin' && props.service}
        fallback={
          <section class="settings-card sheet">
            <h2>服务商与密钥</h2>
            <ProviderSettings />
          </section>
        }
      >
        <section class="settings-card sheet">
          <h2>余额与用量</h2>
          <BuiltinStatusPanel />
        </section>
      </Show>
    </>
  );
}
