/** Every mermaid text is rendered once for the life of the page; a text that failed stays failed. */
import { errorMessage } from '../../shared/errorMessage.ts';
import { bakeSvg } from './bakeSvg.ts';
import { hideSigns, showSigns } from './boxTexts.ts';
import { loadDiagramRenderer } from './renderer.ts';
import { fixSvgSize, readSvgSize, type SvgSize } from './svgSize.ts';

type Entry = { pending: Promise<string> } | { svg: string; size: SvgSize | null } | { error: string };

const diagrams = new Map<string, Entry>();
const listeners = new Set<() => void>();
let renderCount = 0;

export function renderDiagram(source: string): Promise<string> {
  const entry = diagrams.get(source);
  if (!entry) {
    const pending = render(source);
    diagrams.set(source, { pending });
    return pending;
  }
  if ('pending' in entry) return entry.pending;
  return 'svg' in entry ? Promise.resolve(entry.svg) : Promise.reject(new Error(entry.error));
}

async function render(source: string): Promise<string> {
  try {
    const mermaid = await loadDiagramRenderer();
    renderCount++;
    // The renderer shows a no-break space as the letters of its entity.
    const text = hideSigns(source.replaceAll('\u00a0', ' '));
    const rendered = await mermaid.render(`qo-diagram-${renderCount}`, text);
    const svg = fixSvgSize(bakeSvg(showSigns(rendered.svg)));
    settle(source, { svg, size: readSvgSize(svg) });
    return svg;
  } catch (error) {
    settle(source, { error: errorMessage(error) });
    throw error;
  }
}

function settle(source: string, entry: Entry): void {
  diagrams.set(source, entry);
  for (const listener of [...listeners]) listener();
}

/** Starts the rendering; whoever draws the diagram hears of its end through `onDiagramsChanged`. */
export function ensureDiagramRendered(source: string): void {
  if (!diagrams.has(source)) renderDiagram(source).catch(() => {});
}

export function diagramSvg(source: string): string | null {
  const entry = diagrams.get(source);
  return entry && 'svg' in entry ? entry.svg : null;
}

export function diagramSvgSize(source: string): SvgSize | null {
  const entry = diagrams.get(source);
  return entry && 'svg' in entry ? entry.size : null;
}

export function diagramHasError(source: string): boolean {
  const entry = diagrams.get(source);
  return entry !== undefined && 'error' in entry;
}

/** Calls back after every rendering that ends, well or badly; returns the way to stop it. */
export function onDiagramsChanged(listener: () => void): () => void {
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
  };
}
