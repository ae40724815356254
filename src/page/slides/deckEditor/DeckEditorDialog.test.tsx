import { render } from 'solid-js/web';
import { expect, it, vi } from 'vitest';
import type { MindmapNode } from '../../../shared/records/mindmap.ts';
import { buttonNamed, typeInto } from '../../ui/hands.fixture.ts';
import { DeckEditorDialog } from './DeckEditorDialog.tsx';

it('asks before it throws away what was typed, and again after more was typed', () => {
  const node = { id: 7, title: '光', content: '', description: '' } as MindmapNode;
  const onClose = vi.fn();
  const dispose = render(
    () => <DeckEditorDialog node={node} onSave={async () => {}} onClose={onClose} />,
    document.body,
  );
  const press = (name: string) => buttonNamed(name).click();
  const type = (title: string) => typeInto(document.querySelector('#node-title')!, title);

  press('取消');
  expect(onClose).toHaveBeenCalledTimes(1);
  type('光合');
  press('关闭');
  type('光合作用');
  press('取消');
  expect(onClose).toHaveBeenCalledTimes(1);
  press('确认放弃');
  expect(onClose).toHaveBeenCalledTimes(2);
  dispose();
});
