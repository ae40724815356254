/** Which page is shown below the title bar. */
import { batch, createSignal } from 'solid-js';
import type { Mindmap } from '../../shared/records/mindmap.ts';
import type { ReviewedNode } from '../review/cardRound.ts';
import type { PageName, PageRequest } from '../ui/openPage.ts';
import { openWorkspace, setEditorPageShown } from '../workspace/registry.ts';

const [currentPage, setCurrentPage] = createSignal<PageName>('list');
/** The node whose cards the review page was opened for. */
const [reviewedNode, setReviewedNode] = createSignal<ReviewedNode | null>(null);

export { currentPage, reviewedNode };

let editorShown = false;

/** Whether a map has been on screen since the page was loaded. */
export const wasEditorShown = () => editorShown;

export function navigateTo(page: PageName, reviewed: ReviewedNode | null = null): void {
  editorShown ||= page === 'editor';
  setEditorPageShown(page === 'editor');
  batch(() => {
    setReviewedNode(reviewed);
    setCurrentPage(page);
  });
}

export function openMapInEditor(mindmap: Mindmap): void {
  openWorkspace(mindmap);
  navigateTo('editor');
}

/** Any component may ask for a page by the window event "navigate-page". */
export function followNavigationEvents(): void {
  window.addEventListener('navigate-page', (event) => {
    const {
      page,
      review_node_id: id,
      review_node_title: title = '',
    } = (event as CustomEvent<PageRequest | null>).detail ?? {};
    if (page) navigateTo(page, id ? { id, title } : null);
  });
}
