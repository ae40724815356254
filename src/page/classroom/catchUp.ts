import { onCleanup } from 'solid-js';
import { onEventsResumed } from '../../bridge/webBridge.ts';
import type { LearningController } from './learningSession.ts';

/**
 * Keeps an open class up to date. The tutor's answer comes this way, and what is said on another device, or by an AI in the
 * learner's place; also another name or place of the lesson.
 */
export function catchUp({ learningState, readClass }: LearningController): void {
  onCleanup(
    desktopAPI.onSessionChanged(({ session_id }) => {
      if (session_id === learningState().session?.id) void readClass();
    }),
  );
  onCleanup(desktopAPI.onScheduleChanged(() => void readClass()));
  onCleanup(onEventsResumed(readClass));
}
