import { render } from 'solid-js/web';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createDesktopApi } from '../../shared/api/desktopApi.ts';
import { eventually } from '../../shared/eventually.fixture.ts';
import type { ProviderInput } from '../../shared/records/provider.ts';
import { buttonNamed, typeInto } from '../ui/hands.fixture.ts';
import { WelcomeWizard } from './WelcomeWizard.tsx';

const saves: ProviderInput[] = [];
const settings = new Map<unknown, unknown>();
const onComplete = vi.fn();
let refuseSettings = false;
let dispose: () => void;

beforeEach(() => {
  globalThis.desktopAPI = createDesktopApi({
    async invoke(channel, args) {
      if (channel === 'settings:saveProvider') {
        saves.push(args[0] as ProviderInput);
        return { id: 7 };
      }
      if (refuseSettings) throw new Error('没连上');
      settings.set(args[0], args[1]);
    },
    subscribe: () => () => {},
    send: () => {},
  });
  dispose = render(() => <WelcomeWizard onComplete={onComplete} />, document.body);
});
afterEach(() => dispose());

const heading = () => document.querySelector('h1')!.textContent;
const type = (index: number, text: string) => typeInto(document.querySelectorAll('input')[index]!, text);

it('saves one provider, also when a save failed half-way and when the user goes back', async () => {
  const alert = vi.spyOn(window, 'alert').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
  buttonNamed('下一步').click();
  type(0, ' 我的 ');
  type(1, ' key ');
  type(3, '  ');
  expect(buttonNamed('下一步').disabled).toBe(true);
  type(3, ' m ');

  refuseSettings = true;
  buttonNamed('下一步').click();
  await eventually(() => expect(alert).toHaveBeenCalledWith('保存失败: 没连上'));
  refuseSettings = false;
  await eventually(() => expect(buttonNamed('下一步').disabled).toBe(false));
  expect(heading()).toBe('配置 AI 提供商');

  for (const _ of [1, 2]) {
    buttonNamed('下一步').click();
    await eventually(() => expect(heading()).toBe('准备就绪'));
    expect(settings.get('firstTimeComplete')).toBe(true);
    if (saves.length === 2) buttonNamed('上一步').click();
  }
  expect(saves.map((save) => save.id)).toEqual([undefined, 7, 7]);
  expect(saves[2]).toEqual({
    id: 7,
    display_name: '我的',
    provider_type: 'openai',
    api_key: ' key ',
    base_url: undefined,
    model_id: 'm',
    is_default: true,
  });

  buttonNamed('开始使用').click();
  expect(onComplete).toHaveBeenCalledOnce();
});
