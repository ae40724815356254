/** Which page is shown below the title bar. */
import { batch, createSignal } from 'solid-js';
import type { Mindmap } from '../../shared/records/mindmap.ts';
import type { ReviewedNode } from '../review/cardRound.ts';
import { onBack, wasReloaded } from '../ui/backButton.ts';
import type { PageName, PageRequest } from '../ui/openPage.ts';
import { activeWorkspace, openWorkspace, setEditorPageShown } from '../workspace/registry.ts';

const [currentPage, setCurrentPage] = createSignal<PageName>('list');
/** The node whose cards the review page was opened for. */
const [reviewedNode, setReviewedNode] = createSignal<ReviewedNode | null>(null);

export { currentPage, reviewedNode };

interface Visit {
  page: PageName;
  reviewed: ReviewedNode | null;
}

/** Kept for a reload, as phones do with pages that were put away. */
const VISITS_KEY = 'visits';
/** The pages to which the back button leads, the latest one last. */
let before: Visit[] = [];
let pageShown = false;

/** Whether anybody has gone to a page since the program was loaded. */
export const wasPageShown = () => pageShown;

export function navigateTo(page: PageName, reviewed: ReviewedNode | null = null): void {
  if (page !== currentPage()) leadBackTo({ page: currentPage(), reviewed: reviewedNode() });
  showPage(page, reviewed);
}

/** Takes the place of the page before, to which nobody wants to go back. */
export function showPage(page: PageName, reviewed: ReviewedNode | null = null): void {
  pageShown = true;
  setEditorPageShown(page === 'editor');
  batch(() => {
    setReviewedNode(reviewed);
    setCurrentPage(page);
  });
  // The open maps are what a reload begins with anyway.
  const left = page === 'editor' ? before : [...before, { page, reviewed }];
  sessionStorage.setItem(VISITS_KEY, JSON.stringify(left));
}

function leadBackTo(visit: Visit): void {
  before.push(visit);
  const forget = onBack(() => {
    forget();
    before = before.slice(0, before.indexOf(visit));
    const isGone = visit.page === 'editor' && !activeWorkspace();
    if (isGone || visit.page === currentPage()) history.back();
    else showPage(visit.page, visit.reviewed);
  });
}

/** After a reload the program begins with the open maps again, but the way back is still there. */
export function resumeVisits(): void {
  if (!wasReloaded()) return;
  const visits: Visit[] = JSON.parse(sessionStorage.getItem(VISITS_KEY) ?? '[]');
  visits.forEach(leadBackTo);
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
