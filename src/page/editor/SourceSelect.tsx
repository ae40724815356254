import { For } from 'solid-js';
import { ErrorLine } from '../ui/ErrorLine.tsx';
import type { MapSource } from './mapSource.ts';

export function SourceSelect(props: { source: MapSource }) {
  const isLeftOut = () => props.source.chosen() !== null && !props.source.canSearch;
  return (
    <>
      <label class="form-group">
        <span>知识库增强（可选）</span>
        <select
          class="form-input"
          value={props.source.chosen() ?? ''}
          onChange={(event) => props.source.choose(Number(event.currentTarget.value) || null)}
        >
          <option value="">不使用知识库</option>
          <For each={props.source.bases}>
            {(base) => (
              <option value={base.id} selected={base.id === props.source.chosen()}>
                {base.name}（{base.doc_count} 文档）
              </option>
            )}
          </For>
        </select>
      </label>
      <ErrorLine text={isLeftOut() ? '这次用不上知识库：先在设置里配好向量服务' : null} />
    </>
  );
}
