/** At most so many characters, and never half an emoji or rare character: some services refuse such a text. */
export function cutText(text: string, max: number): string {
  return text.length > max ? text.slice(0, max).replace(/[\ud800-\udbff]$/, '') : text;
}
