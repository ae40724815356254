import './confirmInline.css';
import { createSignal, type JSX, onCleanup, onMount, Show } from 'solid-js';
import { isComposing } from './composing.ts';
import { isFinger } from './finger.ts';
import { firstClick } from './firstClick.ts';

interface QuestionProps {
  question?: string;
  /** On the button that does it: "确认删除". */
  confirm: string;
  confirmTitle?: string;
  /** Nothing is lost by it: it only takes a while. */
  harmless?: boolean;
  /** The same while the work is under way: "删除中…". */
  working?: string;
  cancel?: string;
  /** More classes of the buttons, which set their size. */
  class?: string;
  /** The question stays until this has ended. */
  onConfirm: () => unknown;
}

interface ConfirmInlineProps extends QuestionProps {
  title?: string;
  disabled?: boolean;
  /** A mouse presses what it means; a finger may have meant the button beside it. */
  onlyFingers?: boolean;
  /** One of the main buttons of its place. */
  outlined?: boolean;
  /** On the button that asks first. */
  children: JSX.Element;
}

/** Asking elsewhere takes the last question back. */
const [asked, setAsked] = createSignal<symbol>();

/** A button that turns into a question with two buttons, for what can't be taken back. */
export function ConfirmInline(props: ConfirmInlineProps) {
  const id = Symbol('question');
  let first: HTMLButtonElement | undefined;

  const close = () => {
    if (asked() !== id) return;
    setAsked(undefined);
    first?.focus();
  };

  return (
    <Show
      when={asked() === id}
      fallback={
        <button
          ref={first}
          type="button"
          class={`btn ${props.outlined ? '' : 'btn-ghost'} ${props.class ?? ''}`}
          title={props.title}
          disabled={props.disabled}
          onClick={() => (props.onlyFingers && !isFinger() ? props.onConfirm() : setAsked(id))}
        >
          {props.children}
        </button>
      }
    >
      <ConfirmQuestion {...props} onClose={close} />
    </Show>
  );
}

/** The question alone, for a screen that shows it in another place than its button. */
export function ConfirmQuestion(props: QuestionProps & { onClose: () => void }) {
  const [working, setWorking] = createSignal(false);
  const openedFrom = document.activeElement as HTMLElement | null;
  let line!: HTMLSpanElement;
  let cancel!: HTMLButtonElement;
  // An Enter key that is still held down must not confirm.
  onMount(() => cancel.focus());
  // What was done may have led the focus on.
  onCleanup(() => {
    const focused = document.activeElement;
    if (focused === document.body || line.contains(focused)) openedFrom?.focus();
  });

  const confirm = async () => {
    setWorking(true);
    try {
      await props.onConfirm();
    } finally {
      setWorking(false);
    }
    props.onClose();
  };
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || isComposing(event) || working()) return;
    event.preventDefault();
    event.stopPropagation();
    props.onClose();
  };

  return (
    <span ref={line} class="confirm-inline" on:keydown={onKeyDown}>
      <Show when={props.question}>
        <span>{props.question}</span>
      </Show>
      <button
        type="button"
        class={`btn ${props.harmless ? 'btn-primary' : 'btn-danger confirmed'} ${props.class ?? ''}`}
        title={props.confirmTitle}
        disabled={working()}
        onClick={firstClick(confirm)}
      >
        {(working() && props.working) || props.confirm}
      </button>
      <button
        ref={cancel}
        type="button"
        class={`btn btn-ghost ${props.class ?? ''}`}
        disabled={working()}
        onClick={() => props.onClose()}
      >
        {props.cancel ?? '取消'}
      </button>
    </span>
  );
}
