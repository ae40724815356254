/**
 * Links and pictures in Markdown, with their label as the first group. A label ends at the next bracket and an address may
 * hold closed parentheses only: thousands of opened links would each be read to the end of the text otherwise.
 */
export const MARKDOWN_LINK = /\[([^[\]]*)\]\([^()]*(?:\([^()]*\)[^()]*)*\)/g;
export const MARKDOWN_PICTURE = /!\[([^[\]]*)\]\([^()]*(?:\([^()]*\)[^()]*)*\)/g;
