import ArrowLeft from 'lucide-solid/icons/arrow-left';
import ArrowRight from 'lucide-solid/icons/arrow-right';
import X from 'lucide-solid/icons/x';
import { Show } from 'solid-js';
import type { SyncChange } from '../../shared/records/reviewQuestion.ts';
import { IconButton } from '../ui/IconButton.tsx';
import type { SyncedChanges } from './syncedChanges.ts';

const SYNC_CHANGE_LABELS: Record<SyncChange['type'], string> = {
  create: '新增',
  update: '更新',
  move: '移动',
};

/** At the top of the map: leads through the nodes that the review has changed. */
export function SyncNavigator(props: { of: SyncedChanges }) {
  const { changes, index, focus, close } = props.of;
  const isAlone = () => changes().length < 2;
  return (
    <Show when={changes()[index()]}>
      {(change) => (
        <div class="sync-navigator floating">
          <IconButton label="上一个变更节点" disabled={isAlone()} onClick={() => focus(index() - 1)}>
            <ArrowLeft size={16} />
          </IconButton>
          <IconButton label="下一个变更节点" disabled={isAlone()} onClick={() => focus(index() + 1)}>
            <ArrowRight size={16} />
          </IconButton>
          <span>
            导图更新 {index() + 1} / {changes().length}
          </span>
          <span class="badge">{SYNC_CHANGE_LABELS[change().type]}</span>
          <strong title={change().title}>{change().title}</strong>
          <IconButton label="结束查看，取消高亮" onClick={close}>
            <X size={16} />
          </IconButton>
        </div>
      )}
    </Show>
  );
}
