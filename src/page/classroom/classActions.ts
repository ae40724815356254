/** The ways into a class from the list of lessons. */
import { cleanChannelError } from '../ui/text.ts';
import { stopAiLearner } from './aiLearner.ts';
import type { CourseList } from './courseList.ts';
import type { LearningController } from './learningSession.ts';

/** Opens a class on a map, whose panel shows how it begins, or why it did not. */
export async function beginClass(
  { startLearning, write }: Pick<LearningController, 'startLearning' | 'write'>,
  kbId: number,
  mindmapId: number,
  lessonId: number | null = null,
): Promise<void> {
  try {
    await startLearning(kbId, mindmapId, lessonId);
  } catch (error) {
    console.error('Failed to start learning:', error);
    write({ hint: cleanChannelError(error, '这节课没开起来，再点一次「上课」。') });
  }
}

export function createClassActions(
  mindmapId: number,
  { base, chooseBase, reload }: Pick<CourseList, 'base' | 'chooseBase' | 'reload'>,
  learning: LearningController,
) {
  const { resumeSession, opening, write } = learning;
  const hint = (text: string) => write({ hint: text });
  /** What is taught here stays in view: a newer base would take its place. */
  const stayWithBase = () => chooseBase(base()!.id);

  return {
    /** A class is being opened: no other may be. */
    isBusy: opening,

    begin(lessonId: number): Promise<void> {
      stayWithBase();
      return beginClass(learning, base()!.id, mindmapId, lessonId);
    },
    async goOn(sessionId: number): Promise<void> {
      stayWithBase();
      try {
        await resumeSession(sessionId, mindmapId);
      } catch (error) {
        console.error('Failed to resume picked session:', error);
        hint(cleanChannelError(error, '这节课没接上，再点一次试试。'));
      }
    },

    /** Into a class that is under way, or into a new one. */
    async sendAi(lesson_id: number, session_id: number | null = null): Promise<void> {
      const { id: kb_id, name } = base()!;
      const course_name = `${name || '知识库'} 课程`;
      stayWithBase();
      try {
        if (session_id) await desktopAPI.learning.updateSessionMindmap(session_id, mindmapId);
        await desktopAPI.learning.startPreclass({
          kb_id,
          mindmap_id: mindmapId,
          lesson_id,
          session_id,
          course_name,
        });
        hint('AI 替你上这一节课，一段讲到位就停这一段。要停下就点这一行的「停止」。');
        await reload();
      } catch (error) {
        console.error('Failed to start preclass:', error);
        hint('没排上，先去设置里确认 AI 配好了，再点一次「AI替身上课」。');
      }
    },
    async stopAi(sessionIds: readonly number[]): Promise<void> {
      await stopAiLearner(sessionIds, hint);
      await reload();
    },
  };
}

export type ClassActions = ReturnType<typeof createClassActions>;
