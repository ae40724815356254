import type { Slide } from '../shared/deck.ts';
import { log } from '../shared/log.ts';
import type { AiProvider } from '../shared/records/provider.ts';
import { guardDeckMermaid } from './deckMermaidGuard.ts';
import { executeRaw } from './modelCall.ts';
import { readModelSlides } from './modelSlides.ts';
import { buildDeckFromArticlePrompt } from './prompts/editor/messages.ts';
import { DECK_FROM_ARTICLE_SCHEMA } from './prompts/editor/schemas.ts';

/** By the ids that pages have given them. */
const stops = new Map<string, AbortController>();

export function stopDeckFromArticle(id: string): void {
  stops.get(id)?.abort(new Error('Deck stopped'));
}

/** Lays an article out as narrated slides, for the deck editor; nothing is stored. */
export async function composeDeckFromArticle(
  id: string,
  nodeTitle: string,
  article: string,
  provider: AiProvider,
): Promise<readonly Slide[]> {
  const stop = new AbortController();
  stops.set(id, stop);
  const answer = await executeRaw(
    provider,
    buildDeckFromArticlePrompt(nodeTitle, article),
    { model: provider.model_id, result_schema: DECK_FROM_ARTICLE_SCHEMA, signal: stop.signal },
    null,
    'deck_from_article',
  ).finally(() => stops.delete(id));
  const slides = readModelSlides((answer as { slides?: unknown } | null)?.slides);
  if (!slides) {
    log.warn('[DeckComposer] 模型没有给出可用的分页结果');
    throw new Error('这次没有拿到可用的分页内容，请重试一次；文章很长时建议分成几段分别生成');
  }
  return guardDeckMermaid(slides, { provider });
}
