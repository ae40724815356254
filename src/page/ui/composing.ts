/** For forms: the Enter that ends the input of a Chinese word must not send them. */
export function keepWhileComposing(event: KeyboardEvent): void {
  if (event.isComposing) event.preventDefault();
}
