import { type JSX, Show } from 'solid-js';
import { render } from 'solid-js/web';
import { expect, onTestFinished, test } from 'vitest';
import { startTestHost } from '../../bridge/testHost.fixture.ts';
import { eventually } from '../../shared/eventually.fixture.ts';
import { buttonNamed, typeInto } from '../ui/hands.fixture.ts';
import { createHostData } from '../ui/hostData.ts';
import { AgentsEditor } from './agents/AgentsEditor.tsx';
import { PromptBlockEditor } from './prompts/PromptBlockEditor.tsx';

const SPEC = 'ai.expand';
const BLOCK = 'ai.expand.scope';

function ScopeEditor() {
  const prompt = createHostData('prompt', () => desktopAPI.prompts.blueprint(SPEC));
  const block = () => prompt()?.blocks.find(({ id }) => id === BLOCK);
  return (
    <Show when={block()}>
      {(block) => (
        <PromptBlockEditor specId={SPEC} block={block()} startsMessage={false} onChanged={prompt.reload} />
      )}
    </Show>
  );
}

interface Place {
  screen: () => JSX.Element;
  /** What is pressed before one can write. */
  begin: string;
  write: (text: string) => Promise<unknown>;
  read: () => Promise<string | undefined>;
}

const PLACES: Record<string, Place> = {
  'a prompt': {
    screen: () => <ScopeEditor />,
    begin: '改这一段',
    write: (text) => desktopAPI.prompts.set(SPEC, BLOCK, text),
    read: async () =>
      (await desktopAPI.prompts.blueprint(SPEC)).blocks.find(({ id }) => id === BLOCK)?.effectiveText,
  },
  'an agent': {
    screen: () => <AgentsEditor />,
    begin: '苏老师',
    write: async (persona) =>
      desktopAPI.agents.update(await teacher(), { name: '苏老师', persona, voice: '' }),
    read: async () => (await desktopAPI.agents.list()).at(-1)!.persona,
  },
};
const teacher = async () => (await desktopAPI.agents.list()).at(-1)!.id;

test.each(Object.entries(PLACES))(
  'whoever saves %s hears first that another device has written it meanwhile',
  async (_, { screen, begin, write, read }) => {
    startTestHost();
    await desktopAPI.agents.create({ name: '苏老师', persona: '', voice: '' });
    onTestFinished(render(screen, document.body));
    const press = (name: string) => eventually(() => buttonNamed(name).click());
    const save = async () => {
      typeInto(document.querySelector('textarea')!, '这里');
      await press('保存');
    };
    const isTold = () => document.body.textContent!.includes('后来在别处改过');

    await press(begin);
    await write('别处');
    await save();
    await eventually(() => expect(isTold()).toBe(true));
    expect(await read()).toBe('别处');
    await press('取消');
    expect(isTold()).toBe(false);
    await press(begin);
    expect(document.querySelector('textarea')!.value).toBe('别处');
    await save();
    await eventually(async () => expect(await read()).toBe('这里'));
  },
);
