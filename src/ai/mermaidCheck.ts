/** Asks a page whether a diagram parses: the renderer lives there. */
import { focusedOrFirstWindow } from '../base/events.ts';
import type { MermaidCheckResult } from '../shared/api/events.ts';

/** No verdict (null) means that no page could tell. */
export type MermaidVerdict = Pick<MermaidCheckResult, 'ok' | 'error'> | null;

const MERMAID_CHECK_TIMEOUT_MS = 15_000;

const pendingMermaidChecks = new Map<number, (verdict: MermaidVerdict) => void>();
let lastId = 0;

export function checkMermaidSyntax(code: string): Promise<MermaidVerdict> {
  const window = focusedOrFirstWindow();
  if (!window) return Promise.resolve(null);
  const id = ++lastId;
  return new Promise((resolve) => {
    const settle = (verdict: MermaidVerdict) => {
      clearTimeout(timer);
      pendingMermaidChecks.delete(id);
      resolve(verdict);
    };
    const timer = setTimeout(settle, MERMAID_CHECK_TIMEOUT_MS, null);
    pendingMermaidChecks.set(id, settle);
    window.send('mermaid:check-request', { id, code });
  });
}

/** Takes every `mermaid:check-result` that a window sends; one that nobody waits for any more changes nothing. */
export function handleMermaidCheckResult(result: MermaidCheckResult): void {
  pendingMermaidChecks.get(result?.id)?.({ ok: Boolean(result.ok), error: result.error });
}
