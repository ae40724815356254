import { firstClick } from './firstClick.ts';

/**
 * What lies around an open dialog or menu and closes it. Only a whole click counts: a selection of text that ends out here
 * is none, and what closes at the press would hand the rest of a tap to the map behind. The second click of a double one
 * was meant for a button that has made way: a dialog that becomes smaller leaves its place to this.
 */
export function Backdrop(props: { onClose: () => void }) {
  return (
    <button
      type="button"
      class="backdrop"
      aria-hidden="true"
      tabIndex={-1}
      onClick={firstClick(() => props.onClose())}
    />
  );
}
