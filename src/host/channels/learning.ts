import type { ChannelGroup } from '../../shared/api/desktopApi.ts';

const notYet = (): never => {
  throw new Error('这一项正在搭建');
};

export const learningHandlers: ChannelGroup<'learning'> = {
  'learning:getOrCreateCourse': notYet,
  'learning:getCourse': notYet,
  'learning:divideCourse': notYet,
  'learning:scheduleStatus': notYet,
  'learning:getSegment': notYet,
  'learning:listLessons': notYet,
  'learning:lessonsForDoc': notYet,
  'learning:getLessonPlanView': notYet,
  'learning:renameLesson': notYet,
  'learning:deleteLesson': notYet,
  'learning:createSession': notYet,
  'learning:getSession': notYet,
  'learning:updateSessionMindmap': notYet,
  'learning:listSessions': notYet,
  'learning:listSessionHistory': notYet,
  'learning:startSession': notYet,
  'learning:switchLesson': notYet,
  'learning:sendMessage': notYet,
  'learning:answerQuiz': notYet,
  'learning:completeSession': notYet,
  'learning:recallMessage': notYet,
  'learning:repairTurnMessage': notYet,
  'learning:buddyAsk': notYet,
  'learning:startPreclass': notYet,
  'learning:stopPreclass': notYet,
  'learning:listPreclass': notYet,
};
