import { scheduleProgress, startCourseDivision } from '../../course/division.ts';
import {
  deleteLesson,
  getLessonPlanView,
  getLessonSource,
  lessonsForDoc,
  listLessonSummaries,
  renameLesson,
} from '../../course/lessons.ts';
import { getCourse, getOrCreateCourse } from '../../db/course/courses.ts';
import { getSegment } from '../../db/course/segments.ts';
import {
  endTurn,
  forgetTakenBack,
  getSession,
  listSessionHistory,
  listSessions,
  moveSession,
} from '../../db/sessions.ts';
import { listPreclass, startPreclass, stopPreclass, yieldToHuman } from '../../lesson/aiLearner.ts';
import { buddyAsk } from '../../lesson/classmate.ts';
import { completeSession, sendMessage, startSession, switchLesson } from '../../lesson/controller.ts';
import { answerQuiz } from '../../lesson/paper.ts';
import { recallMessages } from '../../lesson/recallMessages.ts';
import { repairTurnMessage } from '../../lesson/repair.ts';
import { createSession } from '../../lesson/sessions.ts';
import type { LearnerWords } from '../../lesson/teach.ts';
import { keepUntilAnswered } from '../../lesson/unanswered.ts';
import type { ChannelGroup } from '../../shared/api/desktopApi.ts';
import type { LearnerTurn } from '../../shared/api/learning.ts';
import { asText } from '../../shared/looseValues.ts';
import type { TurnResult } from '../../shared/records/learning.ts';
import { preWarmPlayback } from '../../speech/tts/preWarm.ts';

/** What the tutor has said is made audible while the page gets to read it. */
function spoken(result: TurnResult): TurnResult {
  preWarmPlayback(result);
  return result;
}

function learnerWords(turn: Partial<LearnerTurn>): LearnerWords {
  return {
    answer: asText(turn.answer),
    turnId: turn.turn_id,
    history: turn.history,
    classmateIndices: turn.buddy_indices,
    classmateQuestions: turn.buddy_questions,
    teachMode: turn.teach_mode,
  };
}

/** The step of the plan to which a message belongs, or that the class has reached. */
function stepOf(sessionId: number, messageIndex = -1): number | undefined {
  const session = getSession(sessionId);
  return session?.messages[messageIndex]?.step ?? session?.current_step_index;
}

export const learningHandlers: ChannelGroup<'learning'> = {
  'learning:getOrCreateCourse': ({ kb_id, name }) => getOrCreateCourse(kb_id, name),
  'learning:getCourse': getCourse,
  'learning:divideCourse': startCourseDivision,
  'learning:scheduleStatus': scheduleProgress,
  'learning:getSegment': getSegment,
  'learning:listLessons': listLessonSummaries,
  'learning:lessonsForDoc': lessonsForDoc,
  'learning:getLessonSource': getLessonSource,
  'learning:getLessonPlanView': getLessonPlanView,
  'learning:renameLesson': ({ lessonId, title }) => renameLesson(lessonId, title),
  'learning:deleteLesson': (lessonId) => {
    deleteLesson(lessonId);
    return true;
  },
  'learning:createSession': createSession,
  'learning:getSession': getSession,
  'learning:updateSessionMindmap': moveSession,
  'learning:listSessions': listSessions,
  'learning:listSessionHistory': listSessionHistory,
  'learning:startSession': async (id, options) => {
    if (!options?.resume) yieldToHuman(id);
    return spoken(await startSession(id, options));
  },
  'learning:switchLesson': async (id, lessonId) => {
    yieldToHuman(id);
    return spoken(await switchLesson(id, lessonId));
  },
  'learning:sendMessage': async (turn) => {
    yieldToHuman(turn.session_id, stepOf(turn.session_id));
    return spoken(await keepUntilAnswered(turn, () => sendMessage(turn.session_id, learnerWords(turn))));
  },
  'learning:answerQuiz': async (paper) => {
    const { session_id, message_index, picks } = paper;
    yieldToHuman(session_id, stepOf(session_id, message_index));
    const handIn = () => answerQuiz(session_id, message_index, picks, learnerWords(paper));
    return spoken(await keepUntilAnswered(paper, handIn));
  },
  'learning:takeBackTurn': (id, turnId) => endTurn(id, turnId),
  'learning:completeSession': (id) => {
    yieldToHuman(id);
    completeSession(id);
    return true;
  },
  'learning:recallMessage': (id, messages, index) => {
    yieldToHuman(id);
    recallMessages(id, messages, index);
    return getSession(id);
  },
  'learning:forgetTakenBack': forgetTakenBack,
  'learning:repairTurnMessage': repairTurnMessage,
  'learning:buddyAsk': buddyAsk,
  'learning:startPreclass': startPreclass,
  'learning:stopPreclass': (id, step) => {
    stopPreclass(id, step ?? undefined);
    return true;
  },
  'learning:listPreclass': listPreclass,
};
