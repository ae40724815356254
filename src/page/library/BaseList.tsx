import LibraryBig from 'lucide-solid/icons/library-big';
import Plus from 'lucide-solid/icons/plus';
import { createSignal, For, Show } from 'solid-js';
import type { KnowledgeBase } from '../../shared/records/knowledge.ts';
import { createActions } from '../ui/actions.ts';
import { keepWhileComposing } from '../ui/composing.ts';
import { DeleteTool } from '../ui/DeleteTool.tsx';
import { ErrorLine } from '../ui/ErrorLine.tsx';
import { TextField } from '../ui/TextField.tsx';

interface BaseListProps {
  bases: KnowledgeBase[] | undefined;
  error: string;
  onOpen: (base: KnowledgeBase) => void;
  onLearn: (base: KnowledgeBase) => void;
  onChanged: () => Promise<void>;
}

export function BaseList(props: BaseListProps) {
  const [formOpen, setFormOpen] = createSignal(false);
  const changes = createActions();

  const create = (name: string, description: string) =>
    changes.run('create knowledge base', async () => {
      const base = await desktopAPI.kb.create(name, description || undefined);
      await props.onChanged();
      // It is empty: the next thing is to upload something.
      props.onOpen(base);
    });
  const remove = (base: KnowledgeBase) =>
    changes.run('delete knowledge base', async () => {
      await desktopAPI.kb.delete(base.id);
      await props.onChanged();
    });

  return (
    <>
      <h1>知识库</h1>
      <p class="library-subtitle">管理您的知识库，上传文档用于 AI 增强生成</p>
      <div class="library-bar">
        <h2>选择或创建知识库</h2>
        <button
          type="button"
          class={`btn ${formOpen() ? '' : 'btn-primary'}`}
          onClick={() => setFormOpen(!formOpen())}
        >
          <Show when={!formOpen()} fallback="取消">
            <Plus size={16} />
            新建知识库
          </Show>
        </button>
      </div>
      <Show when={formOpen()}>
        <CreateForm busy={changes.busy} onCreate={create} />
      </Show>
      <ErrorLine text={changes.error || props.error} />
      <Show when={props.bases}>
        {(bases) => (
          <Show
            when={bases().length > 0}
            fallback={
              <div class="empty-state">
                <LibraryBig size={32} />
                暂无知识库，点击"新建知识库"开始
              </div>
            }
          >
            <div class="library-rows sheet">
              <For each={bases()}>
                {(base) => (
                  <BaseRow
                    base={base}
                    onOpen={() => props.onOpen(base)}
                    onLearn={() => props.onLearn(base)}
                    onDelete={() => remove(base)}
                  />
                )}
              </For>
            </div>
          </Show>
        )}
      </Show>
    </>
  );
}

interface BaseRowProps {
  base: KnowledgeBase;
  onOpen: () => void;
  onLearn: () => void;
  onDelete: () => Promise<unknown>;
}

function BaseRow(props: BaseRowProps) {
  const isEmpty = () => props.base.doc_count === 0;
  return (
    <article class="library-row">
      <div class="library-row-text">
        <button type="button" class="row-name" onClick={() => props.onOpen()}>
          {props.base.name}
        </button>
        <Show when={props.base.description}>
          <p>{props.base.description}</p>
        </Show>
        <small>
          {props.base.doc_count} 个文档 · {props.base.chunk_count} 个分块
        </small>
      </div>
      <button
        type="button"
        class="library-learn btn btn-small"
        title={isEmpty() ? '知识库为空，无法开始学习' : '开始学习'}
        disabled={isEmpty()}
        onClick={() => props.onLearn()}
      >
        学习
      </button>
      <DeleteTool
        name={props.base.name}
        question={isEmpty() ? '删掉这个知识库？' : `连同 ${props.base.doc_count} 个文档一起删掉？`}
        onDelete={props.onDelete}
      />
    </article>
  );
}

function CreateForm(props: { busy: boolean; onCreate: (name: string, description: string) => void }) {
  const [name, setName] = createSignal('');
  const [description, setDescription] = createSignal('');

  const submit = (event: Event) => {
    event.preventDefault();
    if (name().trim()) props.onCreate(name().trim(), description().trim());
  };

  return (
    <form class="library-create sheet" onSubmit={submit} onKeyDown={keepWhileComposing}>
      <TextField
        label="名称"
        placeholder="输入知识库名称"
        ref={(field) => queueMicrotask(() => field.focus())}
        value={name()}
        onText={setName}
      />
      <TextField
        label="描述（可选）"
        placeholder="简要描述知识库用途"
        value={description()}
        onText={setDescription}
      />
      <button type="submit" class="btn btn-primary" disabled={props.busy || !name().trim()}>
        创建
      </button>
    </form>
  );
}
