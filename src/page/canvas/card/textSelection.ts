/** The text that the user has selected on a card. */
import type { LightNode } from '../../../shared/records/mindmap.ts';
import type { CaretRange, TextSelection } from '../markdown/model.ts';
import { caretsEqual, normalizeSelection, selectedLayoutText } from '../markdown/selection.ts';
import { cardTextRegions } from './areas.ts';
import type { CardMeasure, TextRegion } from './model.ts';

/**
 * Two missing selections are the same, a missing and a real one are not. The anchor and the focus
 * are compared each with its own counterpart, so the same text selected from the other end counts
 * as a different selection.
 */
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

/** The text area that a selection lies in, and the part of it that is selected. */
export function selectedRegion(
  node: LightNode,
  measure: CardMeasure,
  { pageIndex, region: kind, anchor, focus }: TextSelection,
): { region: TextRegion; range: CaretRange } | null {
  // Gives null when this page of the card has no text region of that kind.
  const region = cardTextRegions(node, measure, pageIndex).find((each) => each.region === kind);
  return region ? { region, range: normalizeSelection(region.layout, anchor, focus) } : null;
}

export function selectedCardText(
  node: LightNode,
  measure: CardMeasure,
  selection: TextSelection,
): string | null {
  const selected = selectedRegion(node, measure, selection);
  // Turns an empty text into null too, so a caller gets either some text or null.
  return (selected && selectedLayoutText(selected.region.layout, selected.range)) || null;
}
