import './deckEditor.css';
import { createEffect, createSignal, onCleanup, onMount, Show } from 'solid-js';
import type { Slide } from '../../../shared/deck.ts';
import { createQueue } from '../../../shared/queue.ts';
import type { MindmapNode } from '../../../shared/records/mindmap.ts';
import { askBeforeLeaving } from '../../ui/askBeforeLeaving.ts';
import { keepDraft, readDraft } from '../../ui/draft.ts';
import { Modal } from '../../ui/Modal.tsx';
import { cleanChannelError } from '../../ui/text.ts';
import { DeckFromArticle } from './DeckFromArticle.tsx';
import { DeckTabs, DeckToolbar } from './DeckPages.tsx';
import { createDeckDraft } from './deckDraft.ts';
import { PageFields } from './PageFields.tsx';
import { PagePreview } from './PagePreview.tsx';

type NodeTexts = Partial<Pick<MindmapNode, 'title' | 'content' | 'description'>>;

interface DeckEditorDialogProps {
  node: MindmapNode;
  /** Rejects when the texts could not be stored; the dialog then keeps them. */
  onSave: (texts: NodeTexts) => Promise<void>;
  onClose: () => void;
}

interface Written {
  title?: string;
  content?: string;
  slides: Slide[] | null;
}

/** A node's title, summary and slides, written by hand. Fields that nobody has touched follow the node. */
export function DeckEditorDialog(props: DeckEditorDialogProps) {
  const draftName = `card/${props.node.id}`;
  const left = readDraft<Written>(draftName);
  const [typedTitle, setTitle] = createSignal(left?.title);
  const [typedContent, setContent] = createSignal(left?.content);
  const title = () => typedTitle() ?? props.node.title;
  const content = () => typedContent() ?? props.node.content;
  const draft = createDeckDraft(() => props.node.description, left?.slides);
  const [saving, setSaving] = createSignal(false);
  const [error, setError] = createSignal('');
  const storing = createQueue();

  async function save(): Promise<void> {
    if (saving()) return;
    const focused = document.activeElement as HTMLElement | null;
    setSaving(true);
    setError('');
    try {
      await storing(async () => {});
      const description = draft.description();
      await props.onSave({
        title: title(),
        content: content(),
        ...(description !== undefined && { description }),
      });
      props.onClose();
    } catch (failure) {
      setError(`没存上：${cleanChannelError(failure)}。写的都还在这里。`);
    } finally {
      setSaving(false);
      // Fields lose the focus while nothing may be typed.
      focused?.focus();
    }
  }

  function addPage(): void {
    draft.add();
    document.getElementById('slide-title')?.focus();
  }

  const saveByKey = (event: KeyboardEvent) => {
    if (!(event.ctrlKey || event.metaKey) || event.key.toLowerCase() !== 's') return;
    event.preventDefault();
    void save();
  };
  onMount(() => document.addEventListener('keydown', saveByKey));
  onCleanup(() => document.removeEventListener('keydown', saveByKey));
  const written = (): Written | null => {
    const all = { title: typedTitle(), content: typedContent(), slides: draft.editedSlides() };
    return all.title === undefined && all.content === undefined && !all.slides ? null : all;
  };
  createEffect(() => keepDraft(draftName, written()));
  onCleanup(() => keepDraft(draftName, null));
  askBeforeLeaving(() => written() !== null);

  return (
    <Modal
      title="编辑节点"
      class="modal-whole edit-dialog deck-editor"
      keepsText
      onClose={props.onClose}
      footer={
        <>
          <p class="error-line" role="alert">
            {error()}
          </p>
          <button type="button" class="btn btn-secondary" onClick={() => props.onClose()}>
            取消
          </button>
          <button type="button" class="btn btn-primary" disabled={saving()} onClick={() => void save()}>
            保存
          </button>
        </>
      }
    >
      <div class="deck-editor-fields" inert={saving()}>
        <div class="form-row">
          <div class="form-group">
            <label for="node-title">标题</label>
            <input
              id="node-title"
              class="form-input"
              value={title()}
              onInput={(event) => setTitle(event.currentTarget.value)}
            />
          </div>
          <div class="form-group deck-editor-summary">
            <label for="node-content">内容</label>
            <input
              id="node-content"
              class="form-input"
              value={content()}
              onInput={(event) => setContent(event.currentTarget.value)}
            />
          </div>
        </div>
        <DeckFromArticle nodeTitle={title()} onSlides={draft.replaceAll} />
        <DeckTabs draft={draft} onAdd={addPage} />
        <Show when={draft.current()} fallback={<p class="deck-hint">还没有幻灯片，点「+ 新页」做第一页。</p>}>
          {(page) => (
            <>
              <div class="deck-page">
                <div class="deck-page-fields">
                  <DeckToolbar draft={draft} />
                  <PageFields
                    draft={draft}
                    page={page()}
                    storing={(work) => void storing(work)}
                    onImageFailure={(failure) => setError(`图片没贴上：${cleanChannelError(failure)}`)}
                  />
                </div>
                <PagePreview page={page()} />
              </div>
              <p class="deck-hint">放映时念完一页的口播稿就自动翻到下一页；口播稿留空时才会朗读正文。</p>
            </>
          )}
        </Show>
      </div>
    </Modal>
  );
}
