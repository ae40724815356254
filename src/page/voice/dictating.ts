/** Whether somebody speaks into a text box, anywhere on the page. */
import { createSignal } from 'solid-js';

const [openMicrophones, setOpenMicrophones] = createSignal(0);

export const isDictating = () => openMicrophones() > 0;

/** Lasts until the answer is called. */
export function beginDictation(): () => void {
  setOpenMicrophones((count) => count + 1);
  return () => setOpenMicrophones((count) => count - 1);
}
