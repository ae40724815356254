/**
 * For a button that comes to stand where another one was just pressed: the second click of a double one was meant for
 * that one.
 */
export function firstClick(act: () => unknown): (event: MouseEvent) => void {
  return (event) => {
    if (event.detail < 2) act();
  };
}
