export type PageName = 'list' | 'editor' | 'knowledge-base' | 'review' | 'flashcards' | 'goals' | 'settings';

/** What the window event "navigate-page" asks for. */
export interface PageRequest {
  page?: PageName;
  review_node_id?: number | undefined;
  review_node_title?: string | undefined;
}

/** Brings another page of the program to the front; `reviewed` limits a review to the cards of one node. */
export function openPage(page: PageName, reviewed?: { id: number; title: string }): void {
  const detail: PageRequest = { page, review_node_id: reviewed?.id, review_node_title: reviewed?.title };
  window.dispatchEvent(new CustomEvent('navigate-page', { detail }));
}
