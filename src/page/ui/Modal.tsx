import X from 'lucide-solid/icons/x';
import { createUniqueId, type JSX, Show } from 'solid-js';
import { Portal } from 'solid-js/web';
import { Backdrop } from './Backdrop.tsx';
import { closeOnBack } from './backButton.ts';
import { holdFocus } from './holdFocus.ts';
import { IconButton } from './IconButton.tsx';

interface ModalProps {
  title: JSX.Element;
  onClose: () => void;
  /** More classes of the panel, which set its width. */
  class?: string;
  /** For a longer text: neither Escape nor a click on the dimmed page closes it. */
  keepsText?: boolean;
  /** Something has been written that the back button doesn't throw away. */
  isWritten?: boolean;
  footer?: JSX.Element;
  children: JSX.Element;
}

/** The frame of every dialog. While one is open the page behind it takes neither clicks nor keys. */
export function Modal(props: ModalProps) {
  let panel!: HTMLDivElement;
  const titleId = createUniqueId();

  holdFocus(
    () => panel,
    (event) => {
      if (event.key !== 'Escape' || props.keepsText) return;
      event.preventDefault();
      props.onClose();
    },
  );

  closeOnBack(() => props.isWritten || props.onClose());

  return (
    <Portal>
      <div class="modal-overlay">
        <Show when={!props.keepsText}>
          <Backdrop onClose={props.onClose} />
        </Show>
        <div
          ref={panel}
          class={`modal floating ${props.class ?? ''}`}
          role="dialog"
          aria-modal="true"
          aria-labelledby={titleId}
          tabIndex={-1}
        >
          <header class="edit-dialog-header">
            <h2 id={titleId}>{props.title}</h2>
            <IconButton class="close-btn" label="关闭" once onClick={props.onClose}>
              <X size={18} />
            </IconButton>
          </header>
          <div class="edit-dialog-body">{props.children}</div>
          <Show when={props.footer}>
            <footer class="edit-dialog-footer">{props.footer}</footer>
          </Show>
        </div>
      </div>
    </Portal>
  );
}
