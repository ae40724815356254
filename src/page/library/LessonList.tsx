import ChevronRight from 'lucide-solid/icons/chevron-right';
import Pencil from 'lucide-solid/icons/pencil';
import Trash from 'lucide-solid/icons/trash';
import { createMemo, createSignal, For, Show } from 'solid-js';
import type { LessonSummary } from '../../shared/records/learning.ts';
import { createActions } from '../ui/actions.ts';
import { ConfirmQuestion } from '../ui/ConfirmInline.tsx';
import { isComposing } from '../ui/composing.ts';
import { ErrorLine } from '../ui/ErrorLine.tsx';
import { IconButton } from '../ui/IconButton.tsx';

interface LessonListProps {
  /** Undefined while they are read. */
  lessons: LessonSummary[] | undefined;
  /** Something is left to be divided into lessons. */
  canDivide: boolean;
  open: boolean;
  onToggle: () => void;
}

/** The lessons that were cut from one document. */
export function LessonList(props: LessonListProps) {
  const changes = createActions();
  const ids = createMemo(() => props.lessons?.map(({ id }) => id));
  const isEmpty = () => props.lessons?.length === 0;
  const hint = () => (props.canDivide ? ' · 点上面「划课」' : '');
  const count = () => (props.lessons?.length ? ` · ${props.lessons.length} 课` : '');

  return (
    <div class="lesson-list" classList={{ open: props.open }}>
      <div class="lesson-list-head">
        <button type="button" aria-expanded={props.open} onClick={() => props.onToggle()}>
          <ChevronRight size={14} />
          {props.open ? '收起课程' : `课程${count()}`}
        </button>
        <Show when={!props.open && isEmpty()}>
          <span>还没划成课{hint()}</span>
        </Show>
      </div>
      <Show when={props.open}>
        <div class="lesson-rows">
          <Show when={isEmpty()}>
            <p>这份原文还没划进任何课{hint()}</p>
          </Show>
          <For each={ids()}>
            {(id) => {
              // Stays for the moment in which its row goes.
              const lesson = createMemo<LessonSummary>(
                (last) => props.lessons?.find((each) => each.id === id) ?? last!,
              );
              return (
                <LessonRow
                  lesson={lesson()}
                  onRename={(title) =>
                    changes.run('rename lesson', () => desktopAPI.learning.renameLesson(id, title))
                  }
                  onDelete={() => changes.run('delete lesson', () => desktopAPI.learning.deleteLesson(id))}
                />
              );
            }}
          </For>
          <ErrorLine text={changes.error} />
        </div>
      </Show>
    </div>
  );
}

interface LessonRowProps {
  lesson: LessonSummary;
  onRename: (title: string) => void;
  onDelete: () => Promise<unknown>;
}

function LessonRow(props: LessonRowProps) {
  const [doing, setDoing] = createSignal<'rename' | 'delete' | null>(null);
  const number = () => props.lesson.order_index + 1;

  const rename = (text: string) => {
    if (doing() !== 'rename') return;
    setDoing(null);
    const title = text.trim();
    if (title !== '' && title !== props.lesson.title) props.onRename(title);
  };

  return (
    <>
      <div class="lesson-row">
        <small>第 {number()} 课</small>
        <Show
          when={doing() === 'rename'}
          fallback={
            <span class="lesson-title" title={props.lesson.title}>
              {props.lesson.title}
            </span>
          }
        >
          <TitleField title={props.lesson.title} onEnd={rename} onCancel={() => setDoing(null)} />
        </Show>
        <Show when={doing() !== 'rename'}>
          <IconButton
            class="row-tool"
            label="改名"
            name={`给第 ${number()} 课改名`}
            onClick={() => setDoing('rename')}
          >
            <Pencil size={14} />
          </IconButton>
          <IconButton
            class="row-tool danger"
            label="删除这一课"
            name={`删除第 ${number()} 课`}
            onClick={() => setDoing('delete')}
          >
            <Trash size={14} />
          </IconButton>
        </Show>
      </div>
      <Show when={doing() === 'delete'}>
        <ConfirmQuestion
          class="btn-small"
          question={`删掉第 ${number()} 课？这节的教案和上课记录一起删掉，这几段原文到「划课」时重新划进新课。`}
          confirm="确认删除"
          onConfirm={props.onDelete}
          onClose={() => setDoing(null)}
        />
      </Show>
    </>
  );
}

function TitleField(props: { title: string; onEnd: (text: string) => void; onCancel: () => void }) {
  return (
    <input
      class="form-input"
      aria-label="课名"
      value={props.title}
      ref={(field) =>
        queueMicrotask(() => {
          field.focus();
          field.select();
        })
      }
      onKeyDown={(event) => {
        if (isComposing(event)) return;
        if (event.key === 'Enter') event.currentTarget.blur();
        if (event.key === 'Escape') props.onCancel();
      }}
      onBlur={(event) => props.onEnd(event.currentTarget.value)}
    />
  );
}
