import { render } from 'solid-js/web';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { createDesktopApi } from '../../../shared/api/desktopApi.ts';
import { eventually } from '../../../shared/eventually.fixture.ts';
import type { AiProvider, ProviderInput } from '../../../shared/records/provider.ts';
import { buttonNamed, typeInto } from '../../ui/hands.fixture.ts';
import { ProviderSettings } from './ProviderSettings.tsx';

const STORED: AiProvider = {
  id: 7,
  display_name: '旧线路',
  provider_type: 'deepseek',
  api_key: 'sealed',
  base_url: '',
  model_id: 'm',
  temperature: 1.5,
  max_tokens: 100,
  is_default: 1,
  created_at: '',
};

let providers: AiProvider[];
let saved: ProviderInput[];
let unmount: () => void;

beforeEach(async () => {
  providers = [
    { ...STORED, id: 8, display_name: '另一条', is_default: 0 },
    STORED,
    { ...STORED, id: 9, display_name: '', model_id: 'gpt-5', is_default: 0 },
  ];
  saved = [];
  const handlers: Record<string, (argument: never) => unknown> = {
    'settings:getProviders': () => structuredClone(providers),
    'settings:saveProvider': (input: ProviderInput) => saved.push(input),
    'settings:deleteProvider': (id: number) => {
      providers = providers.filter((provider) => provider.id !== id);
    },
  };
  globalThis.desktopAPI = createDesktopApi({
    invoke: async (channel, [argument]) => handlers[channel]!(argument as never),
    subscribe: () => () => {},
    send() {},
  });
  unmount = render(() => <ProviderSettings />, document.body);
  await eventually(() => buttonNamed('旧线路'));
});
afterEach(() => unmount());

function type(label: string, text: string): void {
  const field = [...document.querySelectorAll('label')].find((each) => each.textContent === label)!;
  typeInto(field.querySelector('input')!, text);
}

it('saves what the form shows, a type that it does not offer and the defaults of emptied numbers', async () => {
  buttonNamed('旧线路').click();
  buttonNamed('更多设置').click();
  type('温度', '');
  type('最大 Token', '');
  type('模型 ID', ' m2');
  buttonNamed('保存修改').click();
  buttonNamed('保存修改').click();
  await eventually(() => expect(document.querySelector('form')).toBeNull());
  const { created_at, ...fields } = STORED;
  expect(saved).toEqual([
    { ...fields, model_id: ' m2', temperature: 0.7, max_tokens: 40960, is_default: true },
  ]);
});

it('keeps an open form with its text while another provider is deleted', async () => {
  buttonNamed('旧线路').click();
  type('显示名称', '新名字');
  buttonNamed('删除').click();
  buttonNamed('确认删除').click();
  await eventually(() => expect(() => buttonNamed('另一条')).toThrow());
  buttonNamed('保存修改').click();
  await eventually(() => expect(saved).toEqual([expect.objectContaining({ id: 7, display_name: '新名字' })]));
});

it('keeps a form that was opened while another one was saved', async () => {
  buttonNamed('旧线路').click();
  buttonNamed('保存修改').click();
  providers[1] = { ...STORED, display_name: '改过的' };
  buttonNamed('另一条').click();
  type('显示名称', '新名字');
  await eventually(() => buttonNamed('改过的'));
  await new Promise((resolve) => setTimeout(resolve));
  buttonNamed('保存修改').click();
  await eventually(() => expect(saved.at(-1)).toMatchObject({ id: 8, display_name: '新名字' }));
});

it('lists a provider without a name under that of its model', () => {
  buttonNamed('gpt-5').click();
  buttonNamed('保存修改');
});

it('makes the first provider the default', async () => {
  const add = async () => {
    buttonNamed('+ 新增提供商').click();
    buttonNamed('添加提供商').click();
    await eventually(() => expect(document.querySelector('form')).toBeNull());
    return saved.at(-1)!.is_default;
  };
  expect(await add()).toBe(false);
  providers = [];
  expect(await add()).toBe(false);
  expect(await add()).toBe(true);
});

it.each([
  ['https://api.deepseek.com', 'custom'],
  ['https://api.anthropic.com/v1', 'anthropic'],
  ['https://api.openai.com/v1', 'openai'],
])('takes the type from the address %s until one is chosen', async (address, expected) => {
  const addWith = async (change = () => {}) => {
    buttonNamed('+ 新增提供商').click();
    type('Base URL（可选）', address);
    change();
    type('Base URL（可选）', `${address}/`);
    buttonNamed('添加提供商').click();
    await eventually(() => expect(document.querySelector('form')).toBeNull());
    return saved.at(-1)!.provider_type;
  };
  expect(await addWith()).toBe(expected);
  const choose = () => {
    const select = document.querySelector('select')!;
    select.value = 'google';
    select.dispatchEvent(new Event('change', { bubbles: true }));
  };
  expect(await addWith(choose)).toBe('google');
});
