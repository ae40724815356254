import Sparkles from 'lucide-solid/icons/sparkles';
import { createSignal, onCleanup, Show } from 'solid-js';
import { normalizeSlides, type Slide } from '../../../shared/deck.ts';
import { keepDraft, readDraft } from '../../ui/draft.ts';
import { cleanChannelError } from '../../ui/text.ts';

const DRAFT = 'article';

interface DeckFromArticleProps {
  nodeTitle: string;
  onSlides: (slides: readonly Slide[]) => void;
}

/** The heading of the deck, with a panel that turns an article into pages. */
export function DeckFromArticle(props: DeckFromArticleProps) {
  const [open, setOpen] = createSignal(false);
  const [article, setArticle] = createSignal(readDraft<string>(DRAFT) ?? '');
  const [generating, setGenerating] = createSignal(false);
  const [error, setError] = createSignal('');
  const id = String(Date.now() + Math.random());
  // Whoever closes the editor meanwhile wants no pages, nor to pay for them.
  onCleanup(() => generating() && void desktopAPI.ai.stopDeckFromArticle(id).catch(() => {}));

  function toggle(): void {
    setOpen(!open());
    setError('');
  }

  async function generate(): Promise<void> {
    setGenerating(true);
    setError('');
    try {
      const request = { id, nodeTitle: props.nodeTitle.trim(), article: article().trim() };
      const slides = normalizeSlides(await desktopAPI.ai.deckFromArticle(request));
      if (!slides) throw new Error('这次没有拿到可用的分页内容，请重试一次；文章很长时建议分成几段分别生成');
      props.onSlides(slides);
      keepDraft(DRAFT, null);
      setOpen(false);
    } catch (failure) {
      setError(cleanChannelError(failure));
    } finally {
      setGenerating(false);
    }
  }

  return (
    <>
      <div class="deck-heading">
        <h3>演示文稿</h3>
        <button
          type="button"
          class="btn btn-small deck-tool deck-ai-toggle"
          aria-expanded={open()}
          onClick={toggle}
        >
          <Sparkles size={14} />
          {open() ? '收起 AI 辅助编辑' : 'AI 辅助编辑'}
        </button>
      </div>
      <Show when={open()}>
        <div class="well deck-ai">
          <textarea
            class="form-input"
            rows={8}
            placeholder="把整篇文章粘贴到这里"
            aria-label="文章"
            value={article()}
            disabled={generating()}
            onInput={(event) => keepDraft(DRAFT, setArticle(event.currentTarget.value) || null)}
          />
          <div class="deck-ai-footer">
            <p class="deck-hint">生成后现有的页会被替换，点「保存」才写进导图。</p>
            <button
              type="button"
              class="btn btn-primary"
              disabled={generating() || !article().trim()}
              onClick={() => void generate()}
            >
              <Show when={generating()} fallback="生成分页">
                <span class="spinner" />
                生成中…
              </Show>
            </button>
          </div>
          <Show when={error()}>
            <p class="deck-ai-error error-line" role="alert">
              {error()}
            </p>
          </Show>
        </div>
      </Show>
    </>
  );
}
