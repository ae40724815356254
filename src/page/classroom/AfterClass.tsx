import type { LearningState } from './learningSession.ts';

/** Where to go on when a lesson is over. */
export function AfterClass(props: { next: LearningState['next'] }) {
  const lesson = () =>
    props.next
      ? `下一节是第 ${props.next.order_index + 1} 课「${props.next.title}」，在课程列表里点它的「上课」就开讲`
      : '这门课的最后一节也上完了';
  return <p class="class-note">{lesson()}；这节课的巩固卡出好后，到「闪卡管理」里收藏想练的，就排进复习。</p>;
}
