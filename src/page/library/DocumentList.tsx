import FileText from 'lucide-solid/icons/file-text';
import GripVertical from 'lucide-solid/icons/grip-vertical';
import Trash from 'lucide-solid/icons/trash';
import { createEffect, createSignal, For, type JSX, Show } from 'solid-js';
import type { KbDocument } from '../../shared/records/knowledge.ts';
import { IconButton } from '../ui/IconButton.tsx';
import { documentStatusBadge, fileTypeLabel, formatFileSize } from './documentLabels.ts';
import { moveId } from './documentOrder.ts';

interface DocumentListProps {
  documents: KbDocument[];
  /** An upload, a retry or a new index is under way. */
  indexing: boolean;
  onRetry: (document: KbDocument) => void;
  onDelete: (document: KbDocument) => void;
  onReorder: (ids: number[]) => Promise<unknown>;
  onDragging: (dragging: boolean) => void;
  /** What stands below a document. */
  children: (document: KbDocument) => JSX.Element;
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
  createEffect(() => props.onDragging(dragged() !== null));

  const endDrag = () => {
    setHeld(null);
    setDragged(null);
    setPlace(null);
  };
  const move = async (id: number, target: number, before: boolean) => {
    const ids = moveId(
      props.documents.map((document) => document.id),
      id,
      target,
      before,
    );
    if (ids) await props.onReorder(ids);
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
  const moveByKey = async (event: KeyboardEvent & { currentTarget: HTMLElement }, id: number) => {
    const step = { ArrowUp: -1, ArrowDown: 1 }[event.key];
    const at = props.documents.findIndex((document) => document.id === id);
    const neighbour = step && props.documents[at + step];
    if (!neighbour) return;
    event.preventDefault();
    const handle = event.currentTarget;
    const moving = move(id, neighbour.id, step < 0);
    // Its row has moved, which takes the focus away.
    handle.focus();
    await moving;
    handle.focus();
  };

  return (
    <Show
      when={props.documents.length > 0}
      fallback={
        <div class="empty-state">
          <FileText size={32} />
          暂无文档，点击"上传文档"添加文件
        </div>
      }
    >
      <div class="library-rows sheet">
        <For each={props.documents}>
          {(document) => {
            const isTarget = (before: boolean) =>
              place()?.id === document.id && place()?.before === before && dragged() !== document.id;
            return (
              <article
                class="library-row library-document"
                classList={{
                  dragged: dragged() === document.id,
                  'drop-before': isTarget(true),
                  'drop-after': isTarget(false),
                }}
                draggable={held() === document.id}
                onDragStart={(event) => {
                  setDragged(document.id);
                  event.dataTransfer!.effectAllowed = 'move';
                  event.dataTransfer!.setData('text/plain', String(document.id));
                }}
                onDragOver={(event) => dragOver(event, document.id)}
                onDrop={(event) => dropOn(event, document.id)}
                onDragEnd={endDrag}
              >
                <button
                  type="button"
                  class="library-handle"
                  title="按住拖动，调整文档的先后顺序"
                  aria-label="调整文档的先后顺序"
                  onMouseDown={() => setHeld(document.id)}
                  onMouseUp={() => setHeld(null)}
                  onKeyDown={(event) => moveByKey(event, document.id)}
                >
                  <GripVertical size={16} />
                </button>
                <DocumentText document={document} indexing={props.indexing} onRetry={props.onRetry}>
                  {props.children(document)}
                </DocumentText>
                <IconButton class="library-delete" label="删除" onClick={() => props.onDelete(document)}>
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
      <Show when={props.document.error_message}>
        <div class="library-failure">
          <span>{props.document.error_message}</span>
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
