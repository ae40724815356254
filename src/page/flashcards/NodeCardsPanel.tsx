import './nodeCards.css';
import X from 'lucide-solid/icons/x';
import { createEffect, createMemo, createSignal, For, on, Show } from 'solid-js';
import { type CoverageRecord, MOST_GAPS, type NodeCardStats } from '../../shared/records/flashcard.ts';
import type { MindmapNode } from '../../shared/records/mindmap.ts';
import { createActions } from '../ui/actions.ts';
import { closeOnBack } from '../ui/backButton.ts';
import { ErrorLine } from '../ui/ErrorLine.tsx';
import { createHostData } from '../ui/hostData.ts';
import { IconButton } from '../ui/IconButton.tsx';
import { keepKeys } from '../ui/keepKeys.ts';
import { openPage } from '../ui/openPage.ts';
import { clipOneLine } from '../ui/text.ts';

interface NodeCardsPanelProps {
  node: Pick<MindmapNode, 'id' | 'title'>;
  /** Missing for a node without cards. */
  stats?: Pick<NodeCardStats, 'cards' | 'due'>;
  onClose: () => void;
}

/** A node's flashcards: how many there are, which of its exam points they ask, and cards for the others. */
export function NodeCardsPanel(props: NodeCardsPanelProps) {
  let panel!: HTMLElement;
  const cards = () => props.stats?.cards ?? 0;
  const nodeId = createMemo(() => props.node.id);
  const coverage = createHostData('node coverage', readCoverage, { of: nodeId });
  const [working, setWorking] = createSignal<'evaluate' | 'fill'>();
  const [added, setAdded] = createSignal(0);
  const actions = createActions();

  keepKeys(() => panel);
  closeOnBack(() => props.onClose());
  createEffect(
    on(nodeId, () => {
      setAdded(0);
      actions.clearError();
    }),
  );

  /** What comes back for a node that is no longer shown changes nothing on the one that is. */
  const run = async (
    kind: 'evaluate' | 'fill',
    failure: string,
    work: (isShown: () => boolean) => unknown,
  ) => {
    const id = nodeId();
    const isShown = () => nodeId() === id;
    setWorking(kind);
    await actions.run(
      `${kind} node coverage`,
      () => work(isShown),
      (reason) => (isShown() ? `${failure}：${clipOneLine(reason, 120) || '未知原因'}` : ''),
    );
    setWorking(undefined);
  };
  const evaluate = () =>
    run('evaluate', '考点覆盖评估没成功', async (isShown) => {
      const judged = await desktopAPI.coverage.evaluate(nodeId());
      if (isShown()) coverage.change(() => judged);
    });
  const fill = () =>
    run('fill', '补卡没成功', async (isShown) => {
      // Only what is collected comes up in the review to which the panel leads.
      const filled = await desktopAPI.coverage.fillGaps(nodeId(), true);
      if (!isShown()) return;
      setAdded(filled.cards.length);
      await coverage.reload();
    });

  return (
    <aside ref={panel} class="node-cards floating" aria-label="闪卡">
      <header>
        <h2>闪卡</h2>
        <span title={props.node.title}>{props.node.title}</span>
        <IconButton label="关闭" onClick={props.onClose}>
          <X size={16} />
        </IconButton>
      </header>
      <div class="node-cards-body">
        <Show
          when={cards() > 0}
          fallback={<p>这个知识点还没有闪卡。上课时它会随堂出题，也可以在这里评估考点覆盖后让 AI 补卡。</p>}
        >
          <p>
            <strong>{cards()} 张闪卡</strong>
            <Show when={props.stats!.due > 0}>
              <span class="node-cards-due">{props.stats!.due} 张到期</span>
            </Show>
          </p>
          <button type="button" class="btn btn-primary" onClick={() => openPage('review', props.node)}>
            复习这个知识点的闪卡
          </button>
        </Show>
        <Coverage record={coverage() ?? null} hasCards={cards() > 0} />
        <div class="node-cards-actions">
          <button type="button" class="btn" disabled={actions.busy} onClick={evaluate}>
            {working() === 'evaluate' ? '正在评估…' : coverage() ? '重新评估' : '评估考点覆盖'}
          </button>
          <Show when={coverage()?.missing.length}>
            {(missing) => (
              <button
                type="button"
                class={`btn ${coverage()!.stale ? '' : 'btn-primary'}`}
                disabled={actions.busy}
                onClick={fill}
              >
                {working() === 'fill' ? '正在补卡…' : `按缺失考点补 ${Math.min(missing(), MOST_GAPS)} 张卡`}
              </button>
            )}
          </Show>
        </div>
        <Show when={added() > 0}>
          <p class="ok-line">已补好 {added()} 张，新卡今天在「复习这个知识点的闪卡」里就能做。</p>
        </Show>
        <ErrorLine text={actions.error} />
      </div>
    </aside>
  );
}

async function readCoverage(nodeId: number): Promise<CoverageRecord | null> {
  const [record] = await desktopAPI.coverage.get([nodeId]);
  return record ?? null;
}

function Coverage(props: { record: CoverageRecord | null; hasCards: boolean }) {
  return (
    <section class="node-coverage well">
      <h3>
        考点覆盖
        <Show when={props.record}>
          {(record) => <output classList={{ stale: record().stale }}>{record().score}%</output>}
        </Show>
      </h3>
      <Show
        when={props.record}
        fallback={
          <p>
            {props.hasCards
              ? '看看这些卡把这个知识点的考点考到了几成，顺带列出还没考到的考点。'
              : '先让 AI 判一遍这个知识点该考哪些点，才知道该补什么。'}
          </p>
        }
      >
        {(record) => (
          <>
            <Show when={record().stale}>
              <p>补过卡或删过卡，这个分数要重算</p>
            </Show>
            <Show when={record().missing.length > 0}>
              <h4>还没考到的考点</h4>
              <Points of={record().missing} />
            </Show>
            <Show when={record().covered.length > 0}>
              <details>
                <summary>已考到的考点（{record().covered.length}）</summary>
                <Points of={record().covered} />
              </details>
            </Show>
            <Show when={!record().stale && record().missing.length === 0}>
              <p class="ok-line">该考的考点都已经有卡了，不缺卡。</p>
            </Show>
          </>
        )}
      </Show>
    </section>
  );
}

function Points(props: { of: string[] }) {
  return (
    <ul>
      <For each={props.of}>{(point) => <li>{point}</li>}</For>
    </ul>
  );
}
