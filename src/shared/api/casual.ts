import type { CasualFiling, CasualSession, CasualSessionEntry, CasualTurn } from '../records/casual.ts';

export interface CasualChannels {
  /** The latest first. */
  'casual:list': (mindmapId: number) => CasualSessionEntry[];
  'casual:create': (mindmapId: number, agentId?: number | null, lessonId?: number | null) => CasualSession;
  /** Null takes the lesson away. */
  'casual:setLesson': (sessionId: number, lessonId: number | null) => CasualSession | null;
  'casual:get': (sessionId: number) => CasualSession | null;
  'casual:send': (sessionId: number, text: string) => CasualTurn;
  /** Files what was said since the last time into the map. */
  'casual:finish': (sessionId: number) => CasualFiling;
  'casual:rename': (sessionId: number, title: string) => CasualSession | null;
  'casual:delete': (sessionId: number) => boolean;
}
