/** At most so many characters, and never half an emoji or rare character: some services refuse such a text. */
export function cutText(text: string, max: number): string {
  return text.length > max ? text.slice(0, max).replace(/[\ud800-\udbff]$/, '') : text;
}

/** The same, with a sign that something is missing. */
export function shorten(text: string, max: number): string {
  return text.length > max ? `${cutText(text, max)}…` : text;
}
