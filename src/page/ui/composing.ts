/**
 * Whether a key belongs to an input method, as the Enter that ends a Chinese word. Safari tells of that one when the word
 * has ended already; the code 229 still marks it.
 */
export function isComposing(event: KeyboardEvent): boolean {
  return event.isComposing || event.keyCode === 229;
}

/** For forms, which such a key must not send. */
export function keepWhileComposing(event: KeyboardEvent): void {
  if (isComposing(event)) event.preventDefault();
}
