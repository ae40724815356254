import type {
  CasualFiling,
  CasualSession,
  CasualSessionEntry,
  CasualTurn,
  OpenCasualSession,
} from '../records/casual.ts';

export interface CasualChannels {
  /** The latest first. */
  'casual:list': (mindmapId: number) => CasualSessionEntry[];
  'casual:create': (mindmapId: number, agentId?: number | null, lessonId?: number | null) => CasualSession;
  /** Null takes the lesson away. */
  'casual:setLesson': (sessionId: number, lessonId: number | null) => CasualSession | null;
  'casual:get': (sessionId: number) => OpenCasualSession | null;
  'casual:send': (sessionId: number, text: string) => CasualTurn;
  /** Words that wait for an answer, or will have none, are back in a text box. */
  'casual:takeBackWords': (sessionId: number, text: string) => void;
  /** Files what was said since the last time into the map. */
  'casual:finish': (sessionId: number) => CasualFiling;
  /** The learner has seen what has come of it. */
  'casual:closeFiled': (sessionId: number) => void;
  'casual:rename': (sessionId: number, title: string) => CasualSession | null;
  'casual:delete': (sessionId: number) => boolean;
}
