import Trash from 'lucide-solid/icons/trash';
import { createSignal, Show } from 'solid-js';
import { ConfirmQuestion } from './ConfirmInline.tsx';
import { IconButton } from './IconButton.tsx';

interface DeleteToolProps {
  /** Of what stands in the row. */
  name: string;
  question: string;
  onDelete: () => Promise<unknown>;
}

/** Deletes the row that it stands in, after a question that has a line of its own there. */
export function DeleteTool(props: DeleteToolProps) {
  const [asked, setAsked] = createSignal(false);
  return (
    <>
      <IconButton
        class="row-tool danger"
        label="删除"
        name={`删除「${props.name}」`}
        onClick={() => setAsked(true)}
      >
        <Trash size={16} />
      </IconButton>
      <Show when={asked()}>
        <ConfirmQuestion
          class="btn-small"
          question={props.question}
          confirm="确认删除"
          working="删除中…"
          onConfirm={props.onDelete}
          onClose={() => setAsked(false)}
        />
      </Show>
    </>
  );
}
