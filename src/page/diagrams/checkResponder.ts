import { checkDiagramCode } from './renderer.ts';

/** Answers the host, which asks the window whether a diagram that a model wrote can be read. Called once at start. */
export function installMermaidCheckResponder(): void {
  desktopAPI.mermaid.onCheckRequest(async ({ id, code }) => {
    desktopAPI.mermaid.sendCheckResult({ id, ...(await checkDiagramCode(code)) });
  });
}
