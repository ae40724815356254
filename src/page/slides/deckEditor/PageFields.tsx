import { Show } from 'solid-js';
import type { DeckDraft, DraftPage } from './deckDraft.ts';
import { insertOnOwnLines, pastedImages, storePastedImages } from './pastedImages.ts';

interface PageFieldsProps {
  draft: DeckDraft;
  page: DraftPage;
  /** Runs the storing of pictures; saving waits for it. */
  storing: (work: () => Promise<void>) => void;
  onImageFailure: (error: unknown) => void;
}

/** What one page says to the eye and to the ear. */
export function PageFields(props: PageFieldsProps) {
  let body!: HTMLTextAreaElement;
  const slide = () => props.page.slide;

  function pasteImages(event: ClipboardEvent): void {
    const files = pastedImages(event.clipboardData);
    if (files.length === 0) return;
    event.preventDefault();
    const { draft } = props;
    const { id } = props.page;
    props.storing(async () => {
      const { lines, errors } = await storePastedImages(files);
      for (const error of errors) props.onImageFailure(error);
      if (!lines) return;
      // Meanwhile another page may have come into the area.
      if (draft.current()?.id === id) insertOnOwnLines(body, lines);
      else draft.appendToBody(id, lines);
    });
  }

  return (
    <>
      <div class="form-group">
        <label for="slide-title">页标题</label>
        <input
          id="slide-title"
          class="form-input"
          placeholder="这一页讲什么"
          value={slide().title}
          onInput={(event) => props.draft.writeText(props.page.id, { title: event.currentTarget.value })}
        />
      </div>
      <div class="form-group slide-body-field">
        <label for="slide-body">幻灯片正文（给眼睛看，Markdown，可贴图/代码/表格）</label>
        <textarea
          ref={body}
          id="slide-body"
          class="form-input"
          rows={7}
          value={slide().body}
          onInput={(event) => props.draft.writeText(props.page.id, { body: event.currentTarget.value })}
          onPaste={pasteImages}
        />
      </div>
      <div class="form-group">
        <label for="slide-narration">口播稿（给耳朵听，播放时朗读这一页说的话）</label>
        <textarea
          id="slide-narration"
          class="form-input"
          rows={5}
          placeholder="不要照念正文里的代码和表格，讲清为什么、怎么推、通向哪里"
          value={slide().narration}
          onInput={(event) => props.draft.writeNarration(props.page.id, event.currentTarget.value)}
        />
        <Show when={slide().steps.length > 1}>
          <p class="deck-hint">这一页是分步讲的。在这里改字会把分步取消，放映时整页一起亮。</p>
        </Show>
      </div>
    </>
  );
}
