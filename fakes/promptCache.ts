/** Anthropic's cache, which keeps what stands before a mark: platform.claude.com/docs/en/build-with-claude/prompt-caching */
import type { ChatBody } from './modelServices.ts';

const SHORTEST = 1024;
const kept = new Set<string>();

/** How much of the request comes from the cache, and how much goes into it. */
export function throughCache({ model, system = [] }: ChatBody): { cached: number; written: number } {
  const beginnings = system.map((_, i) => ({
    text: system
      .slice(0, i + 1)
      .map(({ text }) => text)
      .join(''),
    isMarked: system[i]!.cache_control !== undefined,
  }));
  const lastMark = beginnings.findLastIndex(({ text, isMarked }) => isMarked && text.length >= SHORTEST);
  const reached = beginnings.slice(0, lastMark + 1);
  const cached = reached.findLast(({ text }) => kept.has(model + text))?.text.length ?? 0;
  for (const { text, isMarked } of reached) if (isMarked) kept.add(model + text);
  return { cached, written: (reached.at(-1)?.text.length ?? 0) - cached };
}
