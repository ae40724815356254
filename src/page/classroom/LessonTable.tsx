import { createMemo, createSignal, For, Show } from 'solid-js';
import { createClassActions } from './classActions.ts';
import { type CourseList, LESSONS_PER_PAGE } from './courseList.ts';
import { LessonRow } from './LessonRow.tsx';
import type { LearningController } from './learningSession.ts';

interface LessonTableProps {
  mindmapId: number;
  courses: CourseList;
  learning: LearningController;
}

/** The lessons of a course, a few at a time. */
export function LessonTable(props: LessonTableProps) {
  const { course, aiLearners, page, pageCount, turnTo } = props.courses;
  const actions = createClassActions(props.mindmapId, props.courses, props.learning);
  const shown = createMemo(
    () => course()?.lessons.slice((page() - 1) * LESSONS_PER_PAGE, page() * LESSONS_PER_PAGE) ?? [],
  );
  // Whoever has left a class in the middle finds the way back at once.
  const next = course()?.lessons.find(({ is_next }) => is_next)?.id;
  const isHeld = course()?.classes.some((held) => held.lesson_id === next && held.completed_at === null);
  const [opened, setOpened] = createSignal<ReadonlySet<number>>(new Set(next && isHeld ? [next] : []));
  const toggle = (id: number) => {
    const next = new Set(opened());
    if (!next.delete(id)) next.add(id);
    setOpened(next);
  };

  return (
    <>
      <h3>课程列表</h3>
      <table class="lesson-table">
        <thead>
          <tr>
            <th>课</th>
            <th>备课</th>
            <th>会话</th>
            <th>操作</th>
          </tr>
        </thead>
        <For each={shown()}>
          {(lesson) => (
            <LessonRow
              lesson={lesson}
              classes={course()?.classes.filter(({ lesson_id }) => lesson_id === lesson.id) ?? []}
              aiLearners={aiLearners() ?? []}
              actions={actions}
              open={opened().has(lesson.id)}
              onToggle={() => toggle(lesson.id)}
            />
          )}
        </For>
      </table>
      <Show when={pageCount() > 1}>
        <div class="lesson-pages">
          <button
            type="button"
            class="btn btn-small"
            disabled={page() === 1}
            onClick={() => turnTo(page() - 1)}
          >
            上一页
          </button>
          {page()} / {pageCount()}
          <button
            type="button"
            class="btn btn-small"
            disabled={page() === pageCount()}
            onClick={() => turnTo(page() + 1)}
          >
            下一页
          </button>
        </div>
      </Show>
    </>
  );
}
