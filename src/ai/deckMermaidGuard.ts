/**
 * Screens slides for diagrams that don't parse. A broken one goes to the model for a narrow repair, and the repair is
 * taken only when the page accepts it; whatever can't be checked or mended stays as it was written.
 */
import { normalizeSlides, type Slide } from '../shared/deck.ts';
import { log } from '../shared/log.ts';
import type { AiProvider } from '../shared/records/provider.ts';
import { checkMermaidSyntax, type MermaidVerdict } from './mermaidCheck.ts';
import { executeRaw } from './modelCall.ts';
import { buildMermaidRepairPrompt } from './prompts/editor/messages.ts';

export interface MermaidGuardOptions {
  provider: AiProvider;
  /** The task under which the repair calls are logged. */
  taskId?: number;
  check?: (code: string) => Promise<MermaidVerdict>;
  repair?: (code: string, parseError: string) => Promise<string | null>;
}

interface MermaidBlock {
  code: string;
  /** Where the code begins and ends in the slide's body, its last line break included. */
  start: number;
  end: number;
}

const MERMAID_FENCE = /(```mermaid[ \t]*\r?\n)([\s\S]*?)```/g;
const FENCED_REPLY = /^```(?:mermaid)?[ \t]*\r?\n([\s\S]*?)\r?\n?```$/;

export function findMermaidBlocks(body: string): MermaidBlock[] {
  return Array.from(body.matchAll(MERMAID_FENCE), (match) => {
    const code = match[2]!;
    const start = match.index + match[1]!.length;
    return { code, start, end: start + code.length };
  });
}

/** Gives the very same list when nothing had to change. */
export async function guardDeckMermaid(
  slides: readonly Slide[],
  options: MermaidGuardOptions,
): Promise<readonly Slide[]> {
  const guarded: Slide[] = [];
  for (const slide of slides) {
    const body = await guardBody(slide.body, options);
    guarded.push(body === slide.body ? slide : { ...slide, body });
  }
  return guarded.some((slide, index) => slide !== slides[index]) ? guarded : slides;
}

/** Screens the slides of a teaching turn's node proposals; gives the very same result when nothing had to change. */
export async function guardProposalMermaid<T>(result: T, options: MermaidGuardOptions): Promise<T> {
  const proposals = (result as { node_proposals?: unknown } | null)?.node_proposals;
  if (!Array.isArray(proposals)) return result;
  const guarded: unknown[] = [];
  for (const proposal of proposals) {
    const slides = normalizeSlides(proposal?.slides);
    const mended = slides && (await guardDeckMermaid(slides, options));
    guarded.push(mended === slides ? proposal : { ...proposal, slides: mended });
  }
  const changed = guarded.some((proposal, index) => proposal !== proposals[index]);
  return changed ? { ...result, node_proposals: guarded } : result;
}

async function guardBody(body: string, options: MermaidGuardOptions): Promise<string> {
  let guarded = body;
  // From the last to the first, so that a replacement leaves the places of the others where they are.
  for (const { code, start, end } of findMermaidBlocks(body).reverse()) {
    const repaired = await mendedCode(code, options);
    if (repaired !== null) guarded = `${guarded.slice(0, start)}${repaired.trimEnd()}\n${guarded.slice(end)}`;
  }
  return guarded;
}

/** Null when the code may stay or nothing better was found. */
async function mendedCode(code: string, options: MermaidGuardOptions): Promise<string | null> {
  const check = options.check ?? checkMermaidSyntax;
  const verdict = await check(code);
  if (!verdict || verdict.ok) return null;
  const repair = options.repair ?? ((broken, parseError) => repairMermaid(broken, parseError, options));
  const repaired = await repair(code, verdict.error ?? '');
  if (!repaired) return null;
  const accepted = (await check(repaired))?.ok;
  log.warn(
    accepted
      ? '[deckMermaidGuard] 讲稿里的 mermaid 有语法错误，已另发只修格式的请求修好'
      : '[deckMermaidGuard] mermaid 修完仍解析不过，保留原文',
  );
  return accepted ? repaired : null;
}

async function repairMermaid(
  code: string,
  parseError: string,
  { provider, taskId }: MermaidGuardOptions,
): Promise<string | null> {
  const messages = buildMermaidRepairPrompt(code, parseError);
  const reply = await executeRaw(provider, messages, { model: provider.model_id }, taskId, 'mermaid_repair');
  return typeof reply === 'string' ? unwrapMermaidReply(reply) : null;
}

export function unwrapMermaidReply(text: string): string {
  const reply = text.trim();
  return (FENCED_REPLY.exec(reply)?.[1] ?? reply).trim();
}
