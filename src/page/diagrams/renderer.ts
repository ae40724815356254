/** The diagram renderer, a large package that is loaded when the first diagram or check needs it. */
import type { Mermaid } from 'mermaid';
import { errorMessage } from '../../shared/errorMessage.ts';
import { PAPER, THEME_VARIABLES } from './inks.ts';

type DiagramRenderer = Pick<Mermaid, 'render' | 'parse'>;

let renderer: Promise<DiagramRenderer> | null = null;

/** Takes the place of the package, for tests; null brings it back. */
export function setDiagramRenderer(given: Partial<DiagramRenderer> | null): void {
  renderer = given && Promise.resolve(given as DiagramRenderer);
}

export function loadDiagramRenderer(): Promise<DiagramRenderer> {
  renderer ??= import('mermaid').then(({ default: mermaid }) => {
    const natural = { useMaxWidth: false };
    mermaid.initialize({
      startOnLoad: false,
      theme: 'neutral',
      themeVariables: THEME_VARIABLES,
      securityLevel: 'strict',
      // The page shows a failure itself; the renderer would leave a drawing of it at the end of the page.
      suppressErrorRendering: true,
      htmlLabels: false,
      // A diagram's own settings may not bring HTML or styles back in, nor colours that only one of our themes can bear.
      // The other names are the renderer's own list.
      secure: [
        ...['secure', 'securityLevel', 'startOnLoad', 'maxTextSize', 'suppressErrorRendering', 'maxEdges'],
        ...['htmlLabels', 'theme', 'themeVariables', 'themeCSS', 'fontFamily'],
      ],
      themeCSS: `
        /* Some labels of mind maps are placed by their middle but drawn from their start. */
        .mindmap-node .label[transform^="translate(0,"] text { text-anchor: middle; }
        /* Else the line runs through the words on it. */
        .edgeLabel rect, .edgeLabel .label rect { opacity: 1; fill: ${PAPER}; }
        marker circle { fill: ${PAPER}; }
        .eventWrapper { filter: none; }
        rect.rect { fill-opacity: 0.3; }
        .grid .tick line { opacity: 0.3; }
        .node rect, .cluster rect, rect.actor, rect.note, .labelBox, .task { rx: 8px; ry: 8px; }
        .node :is(rect, circle, ellipse, polygon, path), .cluster rect, rect.actor { stroke-width: 1.25px; stroke-linejoin: round; }`,
      fontFamily: 'system-ui, -apple-system, "Segoe UI", sans-serif',
      flowchart: natural,
      class: natural,
      state: natural,
      er: natural,
      gantt: { ...natural, useWidth: 960, fontSize: 14, sectionFontSize: 14, barHeight: 28 },
      sequence: natural,
      journey: natural,
    });
    return mermaid;
  });
  // Without a network the next diagram tries again.
  renderer.catch(() => {
    renderer = null;
  });
  return renderer;
}

export async function checkDiagramCode(code: string): Promise<{ ok: true } | { ok: false; error: string }> {
  try {
    const mermaid = await loadDiagramRenderer();
    await mermaid.parse(code);
    return { ok: true };
  } catch (error) {
    return { ok: false, error: errorMessage(error) };
  }
}
