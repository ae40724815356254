/*
 * Shows the report of a recap: a short notice with the error when nothing was applied, otherwise
 * the figures before and after, the dropped changes, a failed round and the missing points. The
 * report is only read. Whether the recap can still be undone, and which missing points the map
 * holds by now, is asked of the scope instead, so that both follow later edits and undos.
 */
import { createSignal, For, Show } from 'solid-js';
import {
  RECAP_DEEP_LEVEL,
  RECAP_FAN_OUT_LIMIT,
  type RecapGap,
  type RecapReport,
} from '../../../shared/records/recap.ts';
import { childrenInOrder, findRootNode, nodeById } from '../../../shared/tree.ts';
import { ErrorLine } from '../../ui/ErrorLine.tsx';
import { Readings } from '../../ui/Readings.tsx';
import type { WorkspaceScope } from '../../workspace/scope.ts';

/**
 * The apply part once it is known to be there; without it the view says that the layout is
 * unchanged.
 */
type Applied = NonNullable<RecapReport['apply']>;

/** What a recap has changed, and what it found missing. */
export function RecapReportView(props: { report: RecapReport; scope: WorkspaceScope }) {
  return (
    <Show
      when={props.report.apply}
      fallback={
        <>
          <p>这一场没有改到这张图的排布，画布保持原样。</p>
          <ErrorLine text={props.report.apply_error} />
        </>
      }
    >
      {(apply) => (
        <>
          <p>整理好了，《{apply().mindmap_title}》已经换成新的层级，画布会自动重画。</p>
          <Readings class="recap-reads" of={readings(apply())} />
          <p class="recap-note">
            点「完成」回到图上，就能看到新的层级。
            <Show when={props.scope.modelSteps.canTakeBack(apply().version)}>
              不合意就在图上撤销（Ctrl+Z），回到整理前的样子。
            </Show>
          </p>
          <Show when={apply().after.dropped > 0}>
            <details class="recap-warnings">
              <summary>{apply().after.dropped} 条改动挂不到指定位置，相关节点保持了原样</summary>
              <ul>
                <For each={apply().warnings}>{(warning) => <li>{warning}</li>}</For>
              </ul>
            </details>
          </Show>
          <Show when={props.report.failed_rounds[0]}>
            {(failed) => (
              <p class="recap-note">
                整理没能问完：{failed().error}。已经改好的那几处照常生效，剩下的保持原样。
              </p>
            )}
          </Show>
          <Show when={apply().gaps.length > 0}>
            <Gaps gaps={apply().gaps} scope={props.scope} />
          </Show>
        </>
      )}
    </Show>
  );
}

function readings({ before, after, flashcards }: Applied): [label: string, value: string][] {
  const deep = `嵌在第 ${RECAP_DEEP_LEVEL} 层及以下`;
  const crowded = `一处超过 ${RECAP_FAN_OUT_LIMIT} 个子节点`;
  const all: [string, string][] = [
    ['节点', `${after.source_nodes} 个，另加 ${after.new_groups} 个分组`],
    ['闪卡', `${flashcards} 张，都还挂在原来的知识点上`],
    ['最深', `第 ${before.max_level} 层 → 第 ${after.max_level} 层`],
    [deep, `${before.deep_nodes} 个 → ${after.deep_nodes} 个`],
    ['挪过位置', `${after.moves_applied} 处`],
    ['同一层的先后', `${after.orders_applied} 处排过`],
    [crowded, `${before.wide_nodes} 处 → ${after.wide_nodes} 处`],
  ];
  // The crowded row is dropped by its position, so it has to stay last in the list. With 0 crowded
  // places before and after, six rows are left; 2 before and 0 after keep all seven.
  return before.wide_nodes > 0 || after.wide_nodes > 0 ? all : all.slice(0, -1);
}

function Gaps(props: { gaps: readonly RecapGap[]; scope: WorkspaceScope }) {
  const { mm, edits } = props.scope;
  const nodes = () => mm.mindmapState.nodes;
  // The point being written, null for none. While it is set every button is off, so that one add
  // is under way at a time.
  const [adding, setAdding] = createSignal<RecapGap | null>(null);

  /** Without a place of its own, or when that is gone, a point belongs under the root. */
  const parentOf = ({ parent_id }: RecapGap) => nodeById(nodes(), parent_id ?? 0) ?? findRootNode(nodes());
  // Read from the map rather than remembered, so it still holds when the dialog is reopened, and
  // lapses when the add is undone. It goes by title alone among the direct children of the parent:
  // a child that had the same title before counts as added too.
  const isAdded = (gap: RecapGap) =>
    childrenInOrder(nodes(), parentOf(gap)?.id ?? 0).some(({ title }) => title === gap.title);

  async function add(gap: RecapGap): Promise<void> {
    // The reason given for the gap becomes the text of the new node; the title must go in
    // unchanged, as isAdded looks for it.
    const { title, why: content } = gap;
    setAdding(gap);
    await edits.addChild(String(parentOf(gap)?.id), { title, content, from_question: false });
    setAdding(null);
  }

  return (
    <section class="recap-gaps">
      <h3>整理时发现的遗漏知识点</h3>
      <p class="recap-note">
        这些点在这张图里还没有对应内容。点「加进导图」会把这条待补知识点挂到图上，之后可以对着它继续问。
      </p>
      <ul>
        <For each={props.gaps}>
          {(gap) => (
            <li>
              <div>
                <strong>{gap.title}</strong>
                <p>{gap.why}</p>
              </div>
              <button
                type="button"
                class="btn btn-small"
                disabled={adding() !== null || isAdded(gap)}
                onClick={() => add(gap)}
              >
                {isAdded(gap) ? '已加进导图' : adding() === gap ? '写入中' : '加进导图'}
              </button>
            </li>
          )}
        </For>
      </ul>
    </section>
  );
}
