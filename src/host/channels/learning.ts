import { scheduleProgress, startCourseDivision } from '../../course/division.ts';
import {
  deleteLesson,
  getLessonPlanView,
  lessonsForDoc,
  listLessonSummaries,
  renameLesson,
} from '../../course/lessons.ts';
import { getCourse, getOrCreateCourse } from '../../db/course/courses.ts';
import { getSegment } from '../../db/course/segments.ts';
import type { ChannelGroup } from '../../shared/api/desktopApi.ts';

const notYet = (): never => {
  throw new Error('这一项正在搭建');
};

export const learningHandlers: ChannelGroup<'learning'> = {
  'learning:getOrCreateCourse': ({ kb_id, name }) => getOrCreateCourse(kb_id, name),
  'learning:getCourse': getCourse,
  'learning:divideCourse': startCourseDivision,
  'learning:scheduleStatus': scheduleProgress,
  'learning:getSegment': getSegment,
  'learning:listLessons': listLessonSummaries,
  'learning:lessonsForDoc': lessonsForDoc,
  'learning:getLessonPlanView': getLessonPlanView,
  'learning:renameLesson': ({ lessonId, title }) => renameLesson(lessonId, title),
  'learning:deleteLesson': (lessonId) => {
    deleteLesson(lessonId);
    return true;
  },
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
