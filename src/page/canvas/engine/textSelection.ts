/** The text that the user has selected on a card. */
import { cardTextRegions } from '../card/areas.ts';
import type { TextSelection } from '../markdown/model.ts';
import { caretsEqual, normalizeSelection, selectedLayoutText } from '../markdown/selection.ts';
import type { SceneCard } from './scene.ts';

export function sameSelection(a: TextSelection | null, b: TextSelection | null): boolean {
  if (!a || !b) return a === b;
  return (
    a.nodeId === b.nodeId &&
    a.pageIndex === b.pageIndex &&
    a.region === b.region &&
    caretsEqual(a.anchor, b.anchor) &&
    caretsEqual(a.focus, b.focus)
  );
}

export function selectedCardText(selection: TextSelection, { node, measure }: SceneCard): string | null {
  const region = cardTextRegions(node, measure, selection.pageIndex).find(
    (each) => each.region === selection.region,
  );
  if (!region) return null;
  const range = normalizeSelection(region.layout, selection.anchor, selection.focus);
  return selectedLayoutText(region.layout, range) || null;
}
