/** What became of the animation of each slide: a page that plays, or the reason why there is none. */
import type { SlideAnimationResult } from '../shared/records/slideAnimation.ts';
import { getDatabase } from './index.ts';

/** A later outcome replaces the earlier one, also a working animation by the reason why there is none. */
export function saveSlideAnimation(nodeId: number, slideIndex: number, result: SlideAnimationResult): void {
  const { html, reason } = { html: '', reason: '', ...result };
  getDatabase()
    .prepare(
      `INSERT INTO slide_animations (node_id, slide_index, html, reason, created_at) VALUES (?, ?, ?, ?, ?)
       ON CONFLICT(node_id, slide_index)
       DO UPDATE SET html = excluded.html, reason = excluded.reason, created_at = excluded.created_at`,
    )
    .run(nodeId, slideIndex, html, reason, Date.now());
}

export function getSlideAnimation(nodeId: number, slideIndex: number): SlideAnimationResult | null {
  const row = getDatabase()
    .prepare('SELECT html, reason FROM slide_animations WHERE node_id = ? AND slide_index = ?')
    .get(nodeId, slideIndex) as { html: string; reason: string } | undefined;
  if (!row) return null;
  return row.html ? { ready: true, html: row.html } : { ready: false, reason: row.reason };
}
