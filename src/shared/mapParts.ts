/** Cuts maps that are to be made anew into parts so small that nobody else who uses the program feels them. */
import type { MindmapCopy, MindmapPart } from './records/mindmap.ts';

const PART_ROWS = 200;
/** Of the cards' texts. A browser's connection takes a call of a million as it is. */
const PART_CHARACTERS = 300_000;

export function* cutIntoParts({ mindmap, nodes, edges }: MindmapCopy): Generator<MindmapPart> {
  let part: MindmapPart = { mindmap, nodes: [], edges: [] };
  let characters = 0;
  for (const node of nodes) {
    const { title, content = '', description } = node;
    const length = title.length + content.length + (description?.length ?? 0);
    if (part.nodes.length === PART_ROWS || (characters > 0 && characters + length > PART_CHARACTERS)) {
      yield part;
      part = { nodes: [], edges: [] };
      characters = 0;
    }
    part.nodes.push(node);
    characters += length;
  }
  yield part;
  for (let start = 0; start < edges.length; start += PART_ROWS) {
    yield { nodes: [], edges: edges.slice(start, start + PART_ROWS) };
  }
}
