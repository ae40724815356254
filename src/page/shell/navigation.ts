/** Which page is shown below the title bar. */
import { createSignal } from 'solid-js';
import type { Mindmap } from '../../shared/records/mindmap.ts';
import { openWorkspace, setEditorPageShown } from '../workspace/registry.ts';

const [currentPage, setCurrentPage] = createSignal('list');

export { currentPage };

let editorShown = false;

/** Whether a map has been on screen since the page was loaded. */
export const wasEditorShown = () => editorShown;

export function navigateTo(page: string): void {
  editorShown ||= page === 'editor';
  setEditorPageShown(page === 'editor');
  setCurrentPage(page);
}

export function openMapInEditor(mindmap: Mindmap): void {
  openWorkspace(mindmap);
  navigateTo('editor');
}

/** Any component may ask for a page by the window event "navigate-page". */
export function followNavigationEvents(): void {
  window.addEventListener('navigate-page', (event) => {
    const { page } = (event as CustomEvent<{ page?: string } | null>).detail ?? {};
    if (page) navigateTo(page);
  });
}
