interface CollectButtonProps {
  collected: boolean;
  class: string;
  onToggle: () => void;
}

/** Takes a flashcard into the review, or out of it again. */
export function CollectButton(props: CollectButtonProps) {
  return (
    <button
      type="button"
      class={props.class}
      classList={{ on: props.collected }}
      aria-pressed={props.collected}
      title={props.collected ? '这张已经收进复习了，点一下退回' : '收下这一张：复习页才会排到它'}
      onClick={() => props.onToggle()}
    >
      {props.collected ? '已收藏' : '收藏'}
    </button>
  );
}
