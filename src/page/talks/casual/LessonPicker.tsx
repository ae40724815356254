/*
 * Offers the lessons of one knowledge base at a time, to go along with a chat. The chosen base, or
 * else the first that has documents, determines which lessons are read, and one note line tells
 * why the list is empty or still on its way. Picking only reports the lesson's id; the parent
 * attaches it.
 */
import { createSignal, For, Show } from 'solid-js';
import { PLAN_LABELS } from '../../classroom/LessonRow.tsx';
import { createHostData } from '../../ui/hostData.ts';

interface LessonPickerProps {
  /** The lesson that goes along with the chat already. */
  current: number | null;
  onPick: (lessonId: number) => void;
  onClose: () => void;
}

/** Which lesson goes along with a chat. */
export function LessonPicker(props: LessonPickerProps) {
  const [chosen, setChosen] = createSignal(0);
  const bases = createHostData(
    'knowledge bases',
    async () => (await desktopAPI.kb.list()).filter(({ doc_count }) => doc_count > 0),
    { say: (reason) => reason || '课程没能读回来' },
  );
  // Nothing is chosen at first, and no base is expected under 0, so the first one counts. The same
  // happens when the chosen base is no longer in the list.
  const base = () => bases()?.find(({ id }) => id === chosen()) ?? bases()?.[0];
  const lessons = createHostData('lessons', readLessons, {
    // Gives readLessons its argument: another base means another list.
    of: () => base()?.id,
    on: [desktopAPI.onScheduleChanged],
    say: (reason) => reason || '这门课的课表没能读回来',
  });
  // The order matters: with no bases there is no list of lessons to judge, so that case is told
  // first. Errors come before the loading text, or a failed read would look like one still going
  // on. An empty string hides the note.
  const message = () => {
    if (bases()?.length === 0) return '还没有课程。先到知识库那一页上传教材。';
    if (lessons()?.length === 0) return '这门课还没划好课。到「上课」里划完课再回来挂。';
    return bases.error || lessons.error || (lessons() ? '' : '在读这门课的课表…');
  };

  return (
    <section class="casual-lessons">
      <header>
        <h3>聊哪一节课</h3>
        <button type="button" class="btn btn-ghost btn-small" onClick={() => props.onClose()}>
          返回
        </button>
      </header>
      <Show when={bases()?.length}>
        <select
          class="form-input"
          aria-label="课程"
          onChange={({ currentTarget }) => setChosen(Number(currentTarget.value))}
        >
          <For each={bases()}>
            {({ id, name }) => (
              <option value={id} selected={id === base()?.id}>
                {name}
              </option>
            )}
          </For>
        </select>
      </Show>
      <Show when={message()}>
        <p class="casual-note">{message()}</p>
      </Show>
      <ul>
        <For each={lessons()}>
          {(lesson) => (
            <li classList={{ on: lesson.id === props.current }}>
              <button
                type="button"
                class="casual-chat"
                aria-current={lesson.id === props.current}
                title="这段聊天从此带着这一节课的教材和教案"
                onClick={() => props.onPick(lesson.id)}
              >
                <strong>{lesson.title}</strong>
                <small>{PLAN_LABELS[lesson.plan_status].text}</small>
              </button>
            </li>
          )}
        </For>
      </ul>
    </section>
  );
}

/** To look at a base makes no course of it. */
async function readLessons(kbId: number) {
  // A base without a course yields an empty list rather than an error, which leads to the note
  // that no lessons have been planned yet.
  const { courseId } = await desktopAPI.learning.scheduleStatus(kbId);
  return courseId === null ? [] : desktopAPI.learning.listLessons(courseId);
}
