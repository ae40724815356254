import { nodePathTitles } from '../ai/nodeContext.ts';
import { deckToNotes } from '../shared/deckText.ts';
import type { MindmapNode } from '../shared/records/mindmap.ts';

const PATH_TITLES = 12;

/** What a prompt is given about one card. The names of the fields reach the model as they stand. */
export interface NodeMaterial {
  id: number;
  title: string;
  /** The one-line summary. */
  content: string;
  /** What stands on its slides, tables and code included, and what is said to them. */
  text: string;
  /** The titles of the nearest ancestors, the farthest first. */
  path: string[];
}

export function nodeMaterial({
  id,
  title,
  content,
  description,
}: Pick<MindmapNode, 'id' | 'title' | 'content' | 'description'>): NodeMaterial {
  const path = nodePathTitles(id, PATH_TITLES + 1).slice(0, -1);
  return { id, title, content, text: deckToNotes(description), path };
}
