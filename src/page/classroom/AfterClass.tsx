/*
 * Names the course's next lesson from the host's list, or says that the last one is done.
 */
import { Show } from 'solid-js';
import { createHostData } from '../ui/hostData.ts';

/** Where to go on in a course when a lesson is over. */
export function AfterClass(props: { courseId: number }) {
  const lessons = createHostData('next lesson', (id) => desktopAPI.learning.listLessons(id), {
    of: () => props.courseId,
    on: [desktopAPI.onScheduleChanged],
  });
  // Called only inside the Show below, once `lessons()` has a value, which the non-null assertion
  // relies on.
  const next = () => {
    const lesson = lessons()!.find(({ is_next }) => is_next);
    return lesson
      ? `下一节是第 ${lesson.order_index + 1} 课「${lesson.title}」，在课程列表里点它的「上课」就开讲`
      : '这门课的最后一节也上完了';
  };
  return (
    <Show when={lessons()}>
      <p class="class-note">
        {next()}。测验里已收藏的题会排进复习；这节课另出的巩固卡，想练的到「闪卡管理」里收藏。
      </p>
    </Show>
  );
}
