import './deckEditor.css';
import { createEffect, createSignal, on, onCleanup, onMount, Show } from 'solid-js';
import { createQueue } from '../../../shared/queue.ts';
import type { MindmapNode } from '../../../shared/records/mindmap.ts';
import { askBeforeLeaving } from '../../ui/askBeforeLeaving.ts';
import { overtakenText } from '../../ui/draft.ts';
import { isFinger } from '../../ui/finger.ts';
import { firstClick } from '../../ui/firstClick.ts';
import { Modal } from '../../ui/Modal.tsx';
import { cleanChannelError } from '../../ui/text.ts';
import { type CardTexts, createCardDraft } from './cardDraft.ts';
import { DeckFromArticle } from './DeckFromArticle.tsx';
import { DeckTabs, DeckToolbar } from './DeckPages.tsx';
import { PageFields } from './PageFields.tsx';
import { PagePreview } from './PagePreview.tsx';

interface DeckEditorDialogProps {
  node: MindmapNode;
  /** Rejects when the texts could not be stored; the dialog then keeps them. */
  onSave: (texts: CardTexts) => Promise<void>;
  onClose: () => void;
}

/** A node's title, summary and slides, written by hand. */
export function DeckEditorDialog(props: DeckEditorDialogProps) {
  const card = createCardDraft(() => props.node);
  const draft = card.deck;
  const [asked, setAsked] = createSignal(false);
  const [saving, setSaving] = createSignal(false);
  const [error, setError] = createSignal('');
  const storing = createQueue();

  async function save(): Promise<void> {
    if (saving()) return;
    const focused = document.activeElement as HTMLElement | null;
    setSaving(true);
    setAsked(false);
    setError('');
    try {
      await storing(async () => {});
      await props.onSave(card.texts());
      props.onClose();
    } catch (failure) {
      setError(`没存上：${cleanChannelError(failure)}。写的都还在这里。`);
    } finally {
      setSaving(false);
      // Fields lose the focus while nothing may be typed.
      focused?.focus();
    }
  }

  /** The first call only asks when something would be lost. */
  function close(): void {
    if (card.isUnsaved() && !asked()) setAsked(true);
    else props.onClose();
  }
  createEffect(on(card.texts, () => setAsked(false), { defer: true }));

  function addPage(): void {
    draft.add();
    document.getElementById('slide-title')?.focus();
  }

  const onKeyDown = (event: KeyboardEvent) => {
    // A key that is still held down answers no question.
    if (event.repeat && event.target instanceof HTMLButtonElement) event.preventDefault();
    if (!(event.ctrlKey || event.metaKey) || event.key.toLowerCase() !== 's') return;
    event.preventDefault();
    void save();
  };
  onMount(() => document.addEventListener('keydown', onKeyDown));
  onCleanup(() => document.removeEventListener('keydown', onKeyDown));
  askBeforeLeaving(card.isUnsaved);

  const notice = () =>
    (asked() && '写的还没保存，再按就放弃。') || error() || (card.isOvertaken() && overtakenText('这张卡'));

  return (
    <Modal
      title="编辑节点"
      class="modal-whole edit-dialog deck-editor"
      keepsText
      isWritten={card.isUnsaved()}
      onClose={close}
      footer={
        <>
          <p class="error-line" role="alert">
            {notice()}
          </p>
          <button
            type="button"
            class={`btn ${asked() ? 'btn-danger deck-discard' : 'btn-secondary'}`}
            onClick={firstClick(close)}
          >
            {asked() ? '确认放弃' : '取消'}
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
              // A finger would get the keyboard over what it came to read.
              autofocus={!isFinger()}
              value={card.texts().title}
              onInput={(event) => card.setTitle(event.currentTarget.value)}
            />
          </div>
          <div class="form-group deck-editor-summary">
            <label for="node-content">内容</label>
            <input
              id="node-content"
              class="form-input"
              value={card.texts().content}
              onInput={(event) => card.setContent(event.currentTarget.value)}
            />
          </div>
        </div>
        <DeckFromArticle nodeTitle={card.texts().title} onSlides={draft.replaceAll} />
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
