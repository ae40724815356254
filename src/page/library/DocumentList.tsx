import FileText from 'lucide-solid/icons/file-text';
import GripVertical from 'lucide-solid/icons/grip-vertical';
import Trash from 'lucide-solid/icons/trash';
import { createMemo, createSignal, For, type JSX, Show } from 'solid-js';
import type { KbDocument } from '../../shared/records/knowledge.ts';
import { IconButton } from '../ui/IconButton.tsx';
import { documentStatusBadge, fileTypeLabel, formatFileSize, lacksOnlyService } from './documentLabels.ts';
import { moveId } from './documentOrder.ts';

interface DocumentListProps {
  documents: KbDocument[];
  /** An upload, a retry or a new index is under way. */
  indexing: boolean;
  onRetry: (document: KbDocument) => void;
  onDelete: (document: KbDocument) => void;
  onReorder: (ids: number[]) => Promise<unknown>;
  /** What stands below a document. */
  children: (id: number) => JSX.Element;
}

interface DropPlace {
  id: number;
  /** Above that document, else below it. */
  before: boolean;
}

export function DocumentList(props: DocumentListProps) {
  /** Only a document whose handle is held can be dragged: everywhere else its text can be selected. */
  const [held, setHeld] = createSignal<number | null>(null);
  const [dragged, setDragged] = createSignal<number | null>(null);
  const [place, setPlace] = createSignal<DropPlace | null>(null, {
    equals: (a, b) => a?.id === b?.id && a?.before === b?.before,
  });
  /** A row stays when its document changes: it may be dragged, or a lesson below it get another name. */
  const ids = createMemo(() => props.documents.map(({ id }) => id));

  const endDrag = () => {
    setHeld(null);
    setDragged(null);
    setPlace(null);
  };
  const move = async (id: number, target: number, before: boolean) => {
    const moved = moveId(ids(), id, target, before);
    if (moved) await props.onReorder(moved);
  };
  const dropOn = (event: DragEvent, target: number) => {
    event.preventDefault();
    const [id, before] = [dragged(), place()?.before ?? true];
    endDrag();
    if (id !== null) void move(id, target, before);
  };
  const dragOver = (event: DragEvent & { currentTarget: HTMLElement }, id: number) => {
    if (dragged() === null) return;
    event.preventDefault();
    const { top, height } = event.currentTarget.getBoundingClientRect();
    setPlace({ id, before: event.clientY < top + height / 2 });
  };
  const moveByKey = (event: KeyboardEvent & { currentTarget: HTMLElement }, id: number) => {
    const step = { ArrowUp: -1, ArrowDown: 1 }[event.key];
    const neighbour = step && ids()[ids().indexOf(id) + step];
    if (!neighbour) return;
    event.preventDefault();
    void move(id, neighbour, step < 0);
    // Its row has moved, which takes the focus away.
    event.currentTarget.focus();
  };

  return (
    <Show
      when={props.documents.length > 0}
      fallback={
        <div class="empty-state">
          <FileText size={32} />
          {props.indexing ? '文件传完后会出现在这里' : '暂无文档，点击"上传文档"添加文件'}
        </div>
      }
    >
      <div class="library-rows sheet">
        <For each={ids()}>
          {(id) => {
            // Stays for the moment in which its row goes.
            const document = createMemo<KbDocument>(
              (last) => props.documents.find((each) => each.id === id) ?? last!,
            );
            const isTarget = (before: boolean) =>
              place()?.id === id && place()?.before === before && dragged() !== id;
            return (
              <article
                class="library-row library-document"
                classList={{
                  dragged: dragged() === id,
                  'drop-before': isTarget(true),
                  'drop-after': isTarget(false),
                }}
                draggable={held() === id}
                onDragStart={(event) => {
                  setDragged(id);
                  event.dataTransfer!.effectAllowed = 'move';
                  event.dataTransfer!.setData('text/plain', String(id));
                }}
                onDragOver={(event) => dragOver(event, id)}
                onDrop={(event) => dropOn(event, id)}
                onDragEnd={endDrag}
              >
                <button
                  type="button"
                  class="library-handle"
                  title="按住拖动，调整文档的先后顺序"
                  aria-label="调整文档的先后顺序"
                  onMouseDown={() => setHeld(id)}
                  onMouseUp={() => setHeld(null)}
                  onKeyDown={(event) => moveByKey(event, id)}
                >
                  <GripVertical size={16} />
                </button>
                <DocumentText document={document()} indexing={props.indexing} onRetry={props.onRetry}>
                  {props.children(id)}
                </DocumentText>
                <IconButton
                  class="row-tool danger"
                  label="删除"
                  name={`删除「${document().filename}」`}
                  once
                  onClick={() => props.onDelete(document())}
                >
                  <Trash size={16} />
                </IconButton>
              </article>
            );
          }}
        </For>
      </div>
    </Show>
  );
}

const WITHOUT_SERVICE = '可以直接上课；想让 AI 检索它，先在设置里配好向量服务，再点重试';

function DocumentText(props: {
  document: KbDocument;
  indexing: boolean;
  onRetry: (document: KbDocument) => void;
  children: JSX.Element;
}) {
  const badge = () => documentStatusBadge(props.document);
  return (
    <div class="library-row-text">
      <div class="library-document-name">
        <span class="library-type">{fileTypeLabel(props.document.file_type)}</span>
        <strong>{props.document.filename}</strong>
        <span class={`badge library-status ${badge().tone}`}>{badge().text}</span>
      </div>
      <small>
        {formatFileSize(props.document.file_size)} · {props.document.chunk_count} 个分块
      </small>
      <Show when={props.document.notice}>
        <small>{props.document.notice}</small>
      </Show>
      <Show when={props.document.error_message}>
        <div class="library-failure" classList={{ calm: lacksOnlyService(props.document) }}>
          <span title={props.document.error_message}>
            {lacksOnlyService(props.document) ? WITHOUT_SERVICE : props.document.error_message}
          </span>
          <button
            type="button"
            class="btn btn-small"
            disabled={props.indexing}
            onClick={() => props.onRetry(props.document)}
          >
            重试
          </button>
        </div>
      </Show>
      {props.children}
    </div>
  );
}
