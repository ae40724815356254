/** How the texts of page and host travel in the desktop window: two functions of the page's world take them. */

/** The address of the page, which exists only in the window. */
export const PAGE_ADDRESS = 'http://quorvantile.localhost/';

/** Put into the page by the window's shell. */
export const HOST_FUNCTION = 'quorvantileToHost';
/** Put there by the page. */
export const PAGE_FUNCTION = 'quorvantileToPage';

/** Sent by the page for a link that leads out of it. */
export const OPEN_LINK = 'window:open-link';
