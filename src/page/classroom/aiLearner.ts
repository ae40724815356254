/** The AI that attends lessons in the learner's place, as the page follows it. */
import { createMemo } from 'solid-js';
import type { PreclassJob } from '../../shared/records/learning.ts';
import { createHostData } from '../ui/hostData.ts';
import { usePoll } from '../ui/poll.ts';
import type { LearningController } from './learningSession.ts';

const REFRESH_MS = 3000;

export const createAiLearners = () => createHostData('AI learners', () => desktopAPI.learning.listPreclass());

export const isOnStage = ({ state }: PreclassJob) => state === 'queued' || state === 'running';

export function jobOfClass(
  jobs: readonly PreclassJob[] | undefined,
  sessionId: number | undefined,
): PreclassJob | undefined {
  return jobs?.find(({ session_id }) => session_id === sessionId);
}

/** The AI in the class that is open. */
export function followAiLearner({ learningState, write }: LearningController) {
  const aiLearners = createAiLearners();
  const job = createMemo(() => jobOfClass(aiLearners(), learningState().session?.id));
  const isAttending = () => job() !== undefined && isOnStage(job()!);
  usePoll(REFRESH_MS, aiLearners.reload, isAttending);

  return {
    job,
    isAttending,
    async stop(step?: number): Promise<void> {
      await stopAiLearner([learningState().session!.id], (hint) => write({ hint }), step);
      await aiLearners.reload();
    },
  };
}

export type AiLearner = ReturnType<typeof followAiLearner>;

/** In whole classes, or in one step of them. */
export async function stopAiLearner(
  sessionIds: readonly number[],
  hint: (text: string) => void,
  step?: number,
): Promise<void> {
  try {
    await Promise.all(sessionIds.map((id) => desktopAPI.learning.stopPreclass(id, step)));
    hint(
      step === undefined
        ? '停了。已经讲过的都留在会话里，点「继续」自己接着上。'
        : '这一段停了，别的段还在上。点这一段的名字就看它讲过的。',
    );
  } catch (error) {
    console.error('Failed to stop preclass:', error);
    hint('没叫停，再点一次「停止」。');
  }
}
