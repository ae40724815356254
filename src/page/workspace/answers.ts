/** What AI has written on an open map: shown, highlighted, and ready to be undone. */
import { batch } from 'solid-js';
import type { MapChange } from '../../shared/records/mapChange.ts';
import type { OpenMap } from './openMap.ts';
import type { UndoManager } from './undo.ts';

/** More are only counted. */
const NAMED_CARDS = 5;

/** Marks the cards that AI has made or rewritten. */
export function markCards({ cv }: Pick<OpenMap, 'cv'>, { nodes }: MapChange): void {
  cv.setHighlightedNodes(new Set(nodes.flatMap(({ id, after }) => (after ? String(id) : []))));
}

/** With `goThere` the user is taken to the first new card. */
export function showAnswer(map: OpenMap, undo: UndoManager, change: MapChange, goThere: boolean): void {
  const { mm, cv } = map;
  const made = change.nodes.flatMap(({ before, after }) => (before || !after ? [] : after));
  batch(() => {
    undo.recordAnswer(map.show(change));
    markCards(map, change);
    const changed = change.nodes.flatMap(({ id }) => mm.mindmapState.nodes.get(String(id)) ?? []);
    if (made.length > 0) cv.setNews(`AI 新增了 ${made.length} 张卡片：${namesOf(made)}`);
    else if (changed.length > 0) cv.setNews(`AI 改写了${namesOf(changed)}`);
    const [first] = made;
    if (!first) return;
    mm.updateNode(String(first.parent_id), { collapsed: 0 });
    if (goThere) map.goTo(String(first.id));
    else map.relayout();
  });
}

function namesOf(nodes: readonly { title: string }[]): string {
  const names = nodes.slice(0, NAMED_CARDS).map(({ title }) => `《${title}》`);
  return `${names.join('、')}${nodes.length > NAMED_CARDS ? '等' : ''}`;
}
