/** Brings another page of the program to the front; `reviewed` limits a review to the cards of one node. */
export function openPage(page: string, reviewed?: { id: number; title: string }): void {
  const detail = { page, review_node_id: reviewed?.id, review_node_title: reviewed?.title };
  window.dispatchEvent(new CustomEvent('navigate-page', { detail }));
}
