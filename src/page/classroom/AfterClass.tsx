import { Show } from 'solid-js';
import { createHostData } from '../ui/hostData.ts';

/** Where to go on in a course when a lesson is over. */
export function AfterClass(props: { courseId: number }) {
  const lessons = createHostData('next lesson', (id) => desktopAPI.learning.listLessons(id), {
    of: () => props.courseId,
    on: [desktopAPI.onScheduleChanged],
  });
  const next = () => {
    const lesson = lessons()!.find(({ is_next }) => is_next);
    return lesson
      ? `下一节是第 ${lesson.order_index + 1} 课「${lesson.title}」，在课程列表里点它的「上课」就开讲`
      : '这门课的最后一节也上完了';
  };
  return (
    <Show when={lessons()}>
      <p class="class-note">{next()}；这节课的巩固卡出好后，到「闪卡管理」里收藏想练的，就排进复习。</p>
    </Show>
  );
}
