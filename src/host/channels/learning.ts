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
import {
  getSession,
  listSessionHistory,
  listSessions,
  recallMessages,
  updateSession,
} from '../../db/sessions.ts';
import { buddyAsk } from '../../lesson/classmate.ts';
import { completeSession, sendMessage, startSession, switchLesson } from '../../lesson/controller.ts';
import { repairTurnMessage } from '../../lesson/repair.ts';
import { createSession } from '../../lesson/sessions.ts';
import type { ChannelGroup } from '../../shared/api/desktopApi.ts';
import type { LearnerTurn } from '../../shared/api/learning.ts';
import { asText } from '../../shared/looseValues.ts';
import type { TurnResult } from '../../shared/records/learning.ts';
import { preWarmPlayback } from '../../speech/tts/preWarm.ts';

const notYet = (): never => {
  throw new Error('这一项正在搭建');
};

/** What the tutor has said is made audible while the page gets to read it. */
function spoken(result: TurnResult): TurnResult {
  preWarmPlayback(result);
  return result;
}

function learnerWords({ answer, history, buddy_indices, buddy_questions, teach_mode }: LearnerTurn) {
  return {
    answer: asText(answer),
    history,
    classmateIndices: buddy_indices,
    classmateQuestions: buddy_questions,
    teachMode: teach_mode,
  };
}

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
  'learning:createSession': createSession,
  'learning:getSession': getSession,
  'learning:updateSessionMindmap': (id, mindmap_id) => {
    updateSession(id, { mindmap_id });
    return getSession(id);
  },
  'learning:listSessions': listSessions,
  'learning:listSessionHistory': listSessionHistory,
  'learning:startSession': async (id, options) => spoken(await startSession(id, options)),
  'learning:switchLesson': async (id, lessonId) => spoken(await switchLesson(id, lessonId)),
  'learning:sendMessage': async (turn) => spoken(await sendMessage(turn.session_id, learnerWords(turn))),
  'learning:answerQuiz': notYet,
  'learning:completeSession': (id) => {
    completeSession(id);
    return true;
  },
  'learning:recallMessage': (id, messages, index) => {
    recallMessages(id, messages, index);
    return getSession(id);
  },
  'learning:repairTurnMessage': repairTurnMessage,
  'learning:buddyAsk': buddyAsk,
  'learning:startPreclass': notYet,
  'learning:stopPreclass': notYet,
  'learning:listPreclass': notYet,
};
