import type { Slide } from '../deck.ts';
import type { LlmLogRecord } from '../records/llmLog.ts';
import type { ProviderInput, ProviderTestResult } from '../records/provider.ts';
import type { SlideAnimationResult, SlideRef } from '../records/slideAnimation.ts';
import type { Task, TaskRequest, TaskSummary } from '../records/task.ts';

export interface AiChannels {
  /** Answers at once; the task's events tell how it goes on. */
  'ai:startTask': (request: TaskRequest) => Task;
  'ai:stopTask': (taskId: number) => void;
  /** Newest first. */
  'ai:getTasks': () => Task[];
  /** The same for a list, without the long texts. */
  'ai:listTaskSummaries': () => TaskSummary[];
  /** The whole record, with everything that the task was given and has made. */
  'ai:getTask': (taskId: number) => Task | null;
  'ai:deleteTask': (taskId: number) => void;
  'ai:testProvider': (provider: ProviderInput) => ProviderTestResult;
  'ai:getTaskLlmLogs': (taskId: number) => LlmLogRecord[];
  'ai:getLlmLog': (logId: number) => LlmLogRecord | null;
  /** The page names the work, to stop it by that name. */
  'ai:deckFromArticle': (request: { id?: string; nodeTitle?: string; article?: string }) => readonly Slide[];
  'ai:stopDeckFromArticle': (id: string) => void;
  'ai:generateSlideAnimation': (slide: SlideRef) => SlideAnimationResult;
  'ai:getSlideAnimation': (slide: SlideRef) => SlideAnimationResult | null;
}
