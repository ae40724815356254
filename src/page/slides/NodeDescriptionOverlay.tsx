import './nodeDescription.css';
import Link from 'lucide-solid/icons/link';
import X from 'lucide-solid/icons/x';
import { createEffect, createMemo, createSignal, on, Show } from 'solid-js';
import { Portal } from 'solid-js/web';
import { isWebMode } from '../../bridge/webBridge.ts';
import { parseDeck } from '../../shared/deck.ts';
import type { MindmapNode } from '../../shared/records/mindmap.ts';
import { Backdrop } from '../ui/Backdrop.tsx';
import { closeOnBack } from '../ui/backButton.ts';
import { holdFocus } from '../ui/holdFocus.ts';
import { IconButton } from '../ui/IconButton.tsx';
import { renderMarkdown } from '../ui/markdown/render.ts';
import { SlideAnimationButton } from './animation/SlideAnimationButton.tsx';
import { SlideAnimationFrame } from './animation/SlideAnimationFrame.tsx';
import { fetchSlideAnimation } from './animation/state.ts';
import { animationTimeline } from './animation/timeline.ts';
import { SlideView } from './SlideView.tsx';
import { openSourceDocument } from './sourceDocument.ts';

interface NodeDescriptionOverlayProps {
  node: MindmapNode;
  onClose: () => void;
}

/** A node's slides over the whole window, page by page, and the document that they came from. */
export function NodeDescriptionOverlay(props: NodeDescriptionOverlayProps) {
  let panel!: HTMLDivElement;
  let content!: HTMLDivElement;
  const slides = createMemo(() => parseDeck(props.node.description));
  const [wantedPage, setWantedPage] = createSignal(0);
  const lastPage = () => slides().length - 1;
  const page = () => Math.max(0, Math.min(wantedPage(), lastPage()));
  const turnTo = (next: number) => setWantedPage(Math.max(0, Math.min(next, lastPage())));

  createEffect(
    on(
      () => props.node.id,
      () => setWantedPage(0),
    ),
  );
  const shownSlide = createMemo(() => `${props.node.id}/${page()}`);
  createEffect(
    on(shownSlide, () => {
      void fetchSlideAnimation(props.node.id, page());
      content.scrollTop = 0;
    }),
  );
  holdFocus(
    () => panel,
    (event) => {
      if (event.key === 'Escape') props.onClose();
      else if (event.key === 'ArrowLeft') turnTo(page() - 1);
      else if (event.key === 'ArrowRight') turnTo(page() + 1);
    },
  );

  closeOnBack(() => props.onClose());

  return (
    <Portal>
      <div class="modal-overlay fullscreen-description-overlay">
        <Backdrop onClose={props.onClose} />
        <div
          ref={panel}
          class="modal modal-whole floating fullscreen-description-modal"
          role="dialog"
          aria-modal="true"
          aria-label={props.node.title}
          tabIndex={-1}
        >
          <header class="fullscreen-description-header">
            <h2>{props.node.title}</h2>
            <Show when={slides().length > 1}>
              <span class="deck-page-indicator">
                第 {page() + 1}/{slides().length} 页
              </span>
            </Show>
            <Show when={slides().length > 0}>
              <SlideAnimationButton nodeId={props.node.id} slideIndex={page()} />
            </Show>
            <IconButton class="close-btn" label="关闭" onClick={props.onClose}>
              <X size={18} />
            </IconButton>
          </header>
          <div ref={content} class="fullscreen-description-content slide-sheet" tabIndex={-1} autofocus>
            <Show when={slides()[page()]} fallback={<p class="empty-state">这里没有能显示的内容</p>}>
              {(slide) => (
                <div class="description-slide">
                  <SlideView slide={slide()}>
                    <SlideAnimationFrame
                      nodeId={props.node.id}
                      slideIndex={page()}
                      bounds={animationTimeline(slide())}
                    />
                  </SlideView>
                </div>
              )}
            </Show>
            <Show when={slides().length > 1}>
              <nav class="deck-pager">
                <button
                  type="button"
                  class="btn deck-tool"
                  disabled={page() === 0}
                  onClick={() => turnTo(page() - 1)}
                >
                  ← 上一页
                </button>
                <button
                  type="button"
                  class="btn deck-tool"
                  disabled={page() === lastPage()}
                  onClick={() => turnTo(page() + 1)}
                >
                  下一页 →
                </button>
              </nav>
            </Show>
            <Show when={props.node.source_doc}>
              <SourceSection path={props.node.source_doc} passage={props.node.source_chunk} />
            </Show>
          </div>
        </div>
      </div>
    </Portal>
  );
}

function SourceSection(props: { path: string; passage: string }) {
  const filename = () => props.path.replaceAll('\\', '/').split('/').at(-1) || props.path;
  return (
    <section class="source-section">
      <h3>
        <Link size={14} />
        来源
      </h3>
      <span class="badge source-doc-badge">{filename()}</span>
      {/* In a browser the document lies on another computer. */}
      <Show when={!isWebMode()}>
        <button type="button" class="btn btn-ghost" onClick={() => openSourceDocument(props.path)}>
          打开文档
        </button>
      </Show>
      <Show when={props.passage}>
        <div class="well source-section-chunk markdown" innerHTML={renderMarkdown(props.passage)} />
      </Show>
    </section>
  );
}
