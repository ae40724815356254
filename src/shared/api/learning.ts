import type {
  Course,
  LearningSession,
  LessonPlanView,
  LessonSummary,
  NodeChange,
  PreclassJob,
  QuizPick,
  ScheduleProgress,
  Segment,
  SessionHistoryEntry,
  SessionMessage,
  SourceText,
  TeachMode,
  TurnResult,
} from '../records/learning.ts';

export interface LearningChannels {
  /** Without a name the course is called after its knowledge base. */
  'learning:getOrCreateCourse': (course: { kb_id: number; name?: string }) => Course;
  'learning:getCourse': (courseId: number) => Course | null;
  /** Answers at once; `schedule:changed` tells when the course is divided. */
  'learning:divideCourse': (kbId: number) => ScheduleProgress;
  'learning:scheduleStatus': (kbId: number) => ScheduleProgress;
  'learning:getSegment': (segmentId: number) => Segment | null;

  'learning:listLessons': (courseId: number) => LessonSummary[];
  'learning:lessonsForDoc': (docId: number) => LessonSummary[];
  /** The texts on which it rests, whole and in their order. */
  'learning:getLessonSource': (lessonId: number) => SourceText[];
  'learning:getLessonPlanView': (lessonId: number) => LessonPlanView | null;
  'learning:renameLesson': (change: { lessonId: number; title: string }) => LessonSummary | null;
  'learning:deleteLesson': (lessonId: number) => boolean;

  /** Without a lesson the course's first one is taught. */
  'learning:createSession': (
    courseId: number,
    mindmapId?: number | null,
    lessonId?: number | null,
    agentId?: number | null,
  ) => LearningSession;
  'learning:getSession': (sessionId: number) => LearningSession | null;
  'learning:updateSessionMindmap': (sessionId: number, mindmapId: number) => LearningSession | null;
  /** With all messages: lists are served by `learning:listSessionHistory`. */
  'learning:listSessions': (courseId: number) => LearningSession[];
  'learning:listSessionHistory': () => SessionHistoryEntry[];

  /** With `resume` a class goes on where it was left, without a word of the tutor. */
  'learning:startSession': (sessionId: number, options?: { resume?: boolean }) => TurnResult;
  'learning:switchLesson': (sessionId: number, lessonId: number) => TurnResult;
  'learning:sendMessage': (turn: LearnerTurn) => TurnResult;
  'learning:answerQuiz': (paper: LearnerPaper) => TurnResult;
  /** The learner has the words of an unanswered turn back, and may say them again. */
  'learning:takeBackTurn': (sessionId: number, turnId: string) => void;
  'learning:completeSession': (sessionId: number) => boolean;
  /** Takes back the message at an index and all after it. Without a list the host cuts its own. */
  'learning:recallMessage': (
    sessionId: number,
    messages: SessionMessage[] | null,
    index: number,
  ) => LearningSession | null;
  /** The learner has decided about the cards of what he has taken back. */
  'learning:forgetTakenBack': (sessionId: number) => void;
  /** Turns a stored message that holds a broken reply into what the tutor meant. */
  'learning:repairTurnMessage': (
    sessionId: number,
    messageIndex: number,
  ) =>
    | { message: SessionMessage; appliedNodeChanges: NodeChange[]; mindmapId: number | null }
    | { error: string };
  /** The questions that a classmate would ask now. */
  'learning:buddyAsk': (sessionId: number) => SessionMessage[];

  'learning:startPreclass': (request: {
    kb_id: number;
    mindmap_id?: number | null;
    lesson_id?: number | null;
    course_name: string;
    session_id?: number | null;
  }) => PreclassJob;
  /** Without a step the whole class is stopped. */
  'learning:stopPreclass': (sessionId: number, step?: number) => boolean;
  'learning:listPreclass': () => PreclassJob[];
}

interface TurnExtras {
  /** Made up by the page, which knows its words by it wherever it meets them again. */
  turn_id?: string;
  /** Classmates' questions that the learner asks aloud, by their place among the session's messages. */
  buddy_indices?: number[];
  buddy_questions?: string[];
  teach_mode?: TeachMode;
}

export interface LearnerTurn extends TurnExtras {
  session_id: number;
  answer: string;
  /** The conversation as the page shows it; the host takes its own when it is left out. */
  history?: SessionMessage[];
}

export interface LearnerPaper extends TurnExtras {
  session_id: number;
  message_index: number;
  picks: QuizPick[];
  answer?: string;
}
