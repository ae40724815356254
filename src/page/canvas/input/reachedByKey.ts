/**
 * Whether somebody has come to the map by keys: only then it has a frame, and arrow keys begin at its root. Focus that a
 * dialog or menu gives back leaves this as it was.
 */
const PRESSED = 'pressed';

export const isReachedByKey = (canvas: HTMLCanvasElement) => canvas.matches(`:focus:not(.${PRESSED})`);

export function noteWayToMap(canvas: HTMLCanvasElement, signal: AbortSignal): void {
  let isTabDown = false;
  const noteKey = ({ type, key }: KeyboardEvent) => {
    isTabDown = type === 'keydown' && key === 'Tab';
  };
  for (const type of ['keydown', 'keyup'] as const)
    document.addEventListener(type, noteKey, { signal, capture: true });
  canvas.addEventListener('focus', () => isTabDown && canvas.classList.remove(PRESSED), { signal });
  canvas.addEventListener('mousedown', () => canvas.classList.add(PRESSED), { signal });
}
