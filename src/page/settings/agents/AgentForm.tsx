/*
 * Edits one agent, or a new one, and lets the user hear its voice. What is typed goes into a draft
 * kept outside the component under the agent's id, so the form shows the draft if there is one and
 * the stored agent otherwise. Saving reloads the list first, to notice whether the stored agent
 * has changed beneath the draft, and only then writes. Listening to a new agent runs through the
 * same save. Messages belong to the agent on screen and are cleared when another is chosen.
 */
import { createEffect, createSignal, on, Show } from 'solid-js';
import type { Agent, AgentInput } from '../../../shared/records/agent.ts';
import { agentList } from '../../panel/agents.ts';
import { createActions } from '../../ui/actions.ts';
import { ConfirmInline } from '../../ui/ConfirmInline.tsx';
import { overtakenText } from '../../ui/draft.ts';
import { ErrorLine } from '../../ui/ErrorLine.tsx';
import { createHostData } from '../../ui/hostData.ts';
import { TextField } from '../../ui/TextField.tsx';
import { buildVoiceGroups, hasVoice, TTS_PROVIDER_LABELS } from '../../voice/voices.ts';
import { previewVoice } from '../speech/previewVoice.ts';
import { VoiceSelect } from '../speech/VoiceSelect.tsx';
import { draftOf, dropDraft, isOvertaken, keepDraft, NEW_AGENT } from './drafts.ts';

const AGENT_PREVIEW_TEXT = '这一节我们先把这件事的来龙去脉讲清楚，你随时可以打断我。';
/**
 * Stands in for the stored agent while there is none, so the form and the draft functions always
 * have all three fields.
 */
const EMPTY: AgentInput = { name: '', persona: '', voice: '' };

interface AgentFormProps {
  id: number;
  /** Undefined for the agent that is still to be made. */
  stored: Agent | undefined;
  onChoose: (id: number) => void;
}

export function AgentForm(props: AgentFormProps) {
  const stored = () => props.stored ?? EMPTY;
  // Nothing is copied into local state: once the draft is dropped, the form falls back to the
  // stored values by itself.
  const form = () => draftOf(props.id) ?? stored();
  const isNew = () => props.id === NEW_AGENT;
  const changes = createActions();
  const previewing = createActions();
  const [hint, setHint] = createSignal('');

  const clearMessages = () => {
    setHint('');
    changes.clearError();
    previewing.clearError();
  };
  // Only a change of id counts; defer skips the first run, when there is nothing to clear yet.
  createEffect(on(() => props.id, clearMessages, { defer: true }));

  // The draft is kept whole and not as single changes: the new fields are laid over what the form
  // shows now. The stored version goes along with it, and overtaken asks about the stored version
  // of a later moment.
  const change = (fields: Partial<AgentInput>) => {
    clearMessages();
    keepDraft(props.id, { ...form(), ...fields }, stored());
  };
  // This also sets the hint or clears it, so calling it is more than a question. A name of nothing
  // but spaces counts as missing.
  const isNamed = (otherwise: string) => {
    const hasName = form().name.trim() !== '';
    setHint(hasName ? '' : otherwise);
    return hasName;
  };
  const overtaken = () => isOvertaken(props.id, stored());
  const save = () => {
    // Remembered before the reload, because the reload itself may be what reveals the change. If
    // the notice was not yet up at the press, this save stops and lets it appear; the next press
    // finds it true and writes.
    const isTold = overtaken();
    return changes.run(
      'save the agent',
      async () => {
        const { id } = props;
        await agentList().reload();
        // The notice comes first; who presses again has read it.
        if (overtaken() && !isTold) return;
        // Only the name is trimmed; persona and voice are stored as they were entered.
        const { name, persona, voice } = form();
        const input = { name: name.trim(), persona, voice };
        const saved = await (id === NEW_AGENT
          ? desktopAPI.agents.create(input)
          : desktopAPI.agents.update(id, input, stored()));
        // The order matters. The list is fresh before the draft goes, so the form does not fall
        // back to the old values for a moment. Choosing the saved id comes last, when the list has
        // been loaded again, and for a new agent this moves the form on to its real id.
        await agentList().reload();
        dropDraft(id);
        props.onChoose(saved.id);
      },
      (reason) => reason || '这一份没能存下来',
    );
  };
  const remove = () =>
    changes.run(
      'delete the agent',
      async () => {
        // The draft is dropped only after the host has removed the agent, so a failed removal
        // loses no text. The form then moves to the new agent before the list is reloaded, and so
        // does not stay on an id that the list no longer has.
        await desktopAPI.agents.remove(props.id);
        dropDraft(props.id);
        props.onChoose(NEW_AGENT);
        await agentList().reload();
      },
      (reason) => reason || '这一位没能删掉',
    );
  /** The host speaks with the voice that is stored, so a new agent is saved first. */
  const preview = () =>
    isNamed('先起个名字再试听。') &&
    previewing.run(
      'preview the agent',
      () =>
        previewVoice(async () =>
          isNew() && !(await save()) ? null : desktopAPI.tts.synthesize(AGENT_PREVIEW_TEXT, props.id),
        ),
      (reason) => `试听没能开始：${reason || '语音那边走不通'}`,
    );
  // Both actions lock the same buttons, since a preview may include a save and the two must not
  // overlap.
  const isBusy = () => changes.busy || previewing.busy;

  // The confirmation is keyed by id and so is built anew for another agent, which keeps a question
  // opened for one from staying up for the next. The error line puts the hint first, then a failed
  // save or removal, then a failed preview, and last the notice of a changed agent. The cancel
  // button comes with that notice and gives up the draft for the stored version.
  return (
    <article class="settings-card sheet">
      <header class="settings-strip">
        <h2>{isNew() ? '新建 Agent' : form().name}</h2>
        <div class="settings-buttons">
          <Show when={props.id} keyed>
            <ConfirmInline
              question="删掉之后，正在用他的地方回到默认角色。"
              confirm="删掉"
              cancel="先不"
              onConfirm={remove}
            >
              删除
            </ConfirmInline>
          </Show>
          <button type="button" class="btn" disabled={isBusy()} onClick={preview}>
            {previewing.busy ? '合成中…' : '试听'}
          </button>
          <Show when={overtaken()}>
            <button type="button" class="btn" disabled={isBusy()} onClick={() => dropDraft(props.id)}>
              取消
            </button>
          </Show>
          <button
            type="button"
            class="btn btn-primary"
            disabled={isBusy()}
            onClick={() => isNamed('先起个名字。') && save()}
          >
            保存
          </button>
        </div>
      </header>
      <ErrorLine
        text={hint() || changes.error || previewing.error || (overtaken() ? overtakenText('他') : '')}
      />
      <TextField
        label="名字"
        placeholder="例如：苏老师"
        value={form().name}
        onText={(name) => change({ name })}
      />
      <label class="form-group">
        <span>人设</span>
        <textarea
          class="form-input"
          rows="7"
          placeholder="写一两句他的性格和说话风格，比如：沉稳耐心，说话简短。不填就用默认角色。"
          value={form().persona}
          onInput={(event) => change({ persona: event.currentTarget.value })}
        />
      </label>
      <AgentVoice value={form().voice} onChoose={(voice) => change({ voice })} />
    </article>
  );
}

/**
 * Offers the voices of the provider set for reading aloud, and reports a choice upwards without
 * keeping it.
 */
function AgentVoice(props: { value: string; onChoose: (voice: string) => void }) {
  const config = createHostData('TTS config', () => desktopAPI.tts.getConfig());
  const builtinVoices = createHostData('built-in voices', () => desktopAPI.builtin.voices(), {
    of: () => config()?.provider === 'builtin',
  });
  const provider = () => config()?.provider;
  // Cloned and built-in voices are gathered once, so the list of choices and the warning about a
  // foreign voice judge by the same set. Either may still be undefined while it loads.
  const own = () => ({ cloned: config()?.providers.volcano.custom_voices, builtin: builtinVoices() });
  // Without a provider there are no groups and the fallback is shown, also while the config is
  // loading. Inside the Show a group exists, hence a provider too, which is what the exclamation
  // marks there rely on.
  const groups = () => (provider() ? buildVoiceGroups(provider()!, own()) : []);
  // An agent can hold a voice from a provider used earlier. The value is left as it is and only a
  // warning appears; the empty value means the default and is never warned about.
  return (
    <Show
      when={groups().length > 0}
      fallback={
        <div class="form-group">
          <span>音色</span>
          <p>还没选「语音朗读」用哪家，这里列不出嗓音。先去选一家，回来就能挑。</p>
        </div>
      }
    >
      <VoiceSelect
        none="默认（跟随「语音朗读」）"
        groups={groups()}
        value={props.value}
        onChoose={props.onChoose}
      />
      <Show when={props.value !== '' && !hasVoice(provider()!, props.value, own())}>
        <p class="agents-foreign-voice" role="status">
          「{TTS_PROVIDER_LABELS[provider()!]}」没有这枚音色，他讲课会没有声音。换一枚，或选「默认」。
        </p>
      </Show>
    </Show>
  );
}
