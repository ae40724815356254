import Search from 'lucide-solid/icons/search';
import { createSignal, For, Show } from 'solid-js';
import type { RetrievalResult, RetrievalStats, RetrievedChunk } from '../../shared/records/knowledge.ts';
import { createActions } from '../ui/actions.ts';
import { keepWhileComposing } from '../ui/composing.ts';
import { ErrorLine } from '../ui/ErrorLine.tsx';

/** Asks the base one question and shows which passages come, and why. */
export function RetrievalTestPanel(props: { kbId: number }) {
  const [query, setQuery] = createSignal('');
  const [topK, setTopK] = createSignal('6');
  const [threshold, setThreshold] = createSignal('0.25');
  const [budget, setBudget] = createSignal('3000');
  const [result, setResult] = createSignal<RetrievalResult | null>(null);
  const searching = createActions();

  const search = async (event: Event) => {
    event.preventDefault();
    if (query().trim() === '') return;
    const isDone = await searching.run('query knowledge base', async () => {
      setResult(
        await desktopAPI.kb.query({
          kb_id: props.kbId,
          query: query().trim(),
          top_k: Number(topK()) || 6,
          // An emptied threshold is none.
          min_score: Number(threshold()) || 0,
          max_tokens: Number(budget()) || 3000,
          scene: 'debug',
        }),
      );
    });
    if (!isDone && !searching.busy) setResult(null);
  };
  const limit = (label: string, value: () => string, setValue: (text: string) => void) => (
    <label>
      <span>{label}</span>
      <input
        class="form-input"
        inputmode="decimal"
        value={value()}
        onInput={(event) => setValue(event.currentTarget.value)}
      />
    </label>
  );

  return (
    <>
      <form class="retrieval-form" onSubmit={search} onKeyDown={keepWhileComposing}>
        <label class="search-field">
          <Search size={16} />
          <input
            class="form-input"
            placeholder="输入一句查询，验证知识库能否召回"
            value={query()}
            onInput={(event) => setQuery(event.currentTarget.value)}
          />
        </label>
        {limit('topK', topK, setTopK)}
        {limit('阈值', threshold, setThreshold)}
        {limit('预算token', budget, setBudget)}
        <button type="submit" class="btn btn-primary" disabled={searching.busy || query().trim() === ''}>
          {searching.busy ? '检索中...' : '检索'}
        </button>
      </form>
      <ErrorLine text={searching.error} />
      <Show when={result()}>
        {(found) => (
          <>
            <Statistics stats={found().stats} />
            <For
              each={found().chunks}
              fallback={<p class="empty-state">没有召回任何分块，看看上面的统计和说明</p>}
            >
              {(chunk, i) => <FoundChunk chunk={chunk} place={i() + 1} />}
            </For>
          </>
        )}
      </Show>
    </>
  );
}

function Statistics(props: { stats: RetrievalStats }) {
  const figures = () => {
    const { stats } = props;
    const { embed, scan, keyword, total } = stats.ms;
    const always: [string, string | number][] = [
      ['扫描向量', stats.scanned],
      ['向量命中', stats.vectorHits],
      ['关键词命中', stats.keywordHits],
      ['最高余弦', stats.maxScore.toFixed(3)],
      ['阈值丢弃', stats.droppedByScore],
      ['重复丢弃', stats.droppedDuplicate],
      ['预算丢弃', stats.droppedByBudget],
      ['用掉token', stats.tokensUsed],
      ['关键词通道', stats.fts ? 'FTS5' : 'LIKE'],
      ['耗时', `${total}ms`],
      ['分步', `embed ${embed}ms / 扫描 ${scan}ms / 关键词 ${keyword}ms`],
    ];
    const sometimes: [string, number][] = [
      ['模型不符跳过', stats.skippedModel],
      ['维度不符跳过', stats.skippedDim],
      ['旧版分块', stats.legacyChunks],
    ];
    return [...always, ...sometimes.filter(([, count]) => count > 0)];
  };
  return (
    <div class="retrieval-stats well">
      <For each={figures()}>
        {([label, value]) => (
          <span>
            {label} <b>{value}</b>
          </span>
        )}
      </For>
      <Show when={props.stats.note}>
        <p>{props.stats.note}</p>
      </Show>
    </div>
  );
}

function FoundChunk(props: { chunk: RetrievedChunk; place: number }) {
  const rank = (place: number | null) => (place === null ? '—' : `#${place}`);
  return (
    <article class="retrieval-chunk sheet">
      <header>
        <span class="retrieval-place">{props.place}</span>
        <h3>{props.chunk.headingPath || props.chunk.filename}</h3>
        <small>{props.chunk.tokenCount} tok</small>
      </header>
      <p class="retrieval-scores">
        <span>cos {props.chunk.score.toFixed(3)}</span>
        <span>RRF {props.chunk.rrfScore.toFixed(4)}</span>
        <span>向量名次 {rank(props.chunk.vectorRank)}</span>
        <span>关键词名次 {rank(props.chunk.keywordRank)}</span>
        <span>{props.chunk.filename}</span>
      </p>
      <details>
        <summary>查看正文</summary>
        <p>{props.chunk.content}</p>
      </details>
    </article>
  );
}
