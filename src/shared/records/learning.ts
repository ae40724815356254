/** Courses, lessons, classes and what a teaching turn gives back. */
import type { PlaybackSource } from '../playback/script.ts';
import type { QuestionType } from '../questionTypes.ts';
import type { MindmapEdge, MindmapNode } from './mindmap.ts';

/** The host opens a class with these words, which the learner has never said. */
export const OPENING_WORDS = '开始上课';

/** A knowledge base seen as something to be taught. */
export interface Course {
  id: number;
  kb_id: number;
  name: string;
  status: 'active' | 'archived';
  created_at: string;
  updated_at: string;
}

/** A piece of source text, cut where its author has cut it. */
export interface Segment {
  id: number;
  course_id: number;
  doc_id: number;
  chapter_index: number;
  order_index: number;
  title: string;
  source_text: string;
  learning_objective: string;
  derivation_steps: string[];
  new_concepts: string[];
  status: 'pending' | 'ready' | 'error';
  created_at: string;
  updated_at: string;
}

/** A text as a reader is shown it. */
export interface SourceText extends Segment {
  /** Its signs have a meaning. */
  is_markdown: boolean;
  /** The sections that the lesson is about, as its author names them; empty for all, null for what is background. */
  part: string | null;
}

export const SEGMENT_ROLES = ['main', 'context', 'part'] as const;

export interface SegmentRef {
  segment_id: number;
  /** "context" is background that the lesson does not expand; "part" means the sections that `range_hint` names. */
  role: (typeof SEGMENT_ROLES)[number];
  range_hint: string;
}

/** "reviewing" comes from older files and is read like "drafting". */
export type PlanStatus = 'pending' | 'drafting' | 'reviewing' | 'ready' | 'failed';

export interface PlanStep {
  n: number;
  name: string;
  question: string;
  /** The numbers of the steps on which this one rests. */
  builds_on: number[];
  new_terms: string[];
  /** To be given word for word. */
  formulas: string[];
  pitfall: string;
  check: string;
}

export interface LessonPlan {
  goal: string;
  spine: string;
  /** One for the whole lesson, with its names and numbers; older plans have none. */
  example?: string;
  diagram: string;
  /** In the order in which the model wrote them; `orderedPlanSteps` gives the teaching order. */
  steps: PlanStep[];
  exit_question: string;
  reordered_from_source: string[];
}

export interface Lesson {
  id: number;
  course_id: number;
  order_index: number;
  title: string;
  goal: string;
  /** 0 = not estimated. */
  est_minutes: number;
  segment_refs: SegmentRef[];
  lesson_plan: LessonPlan | null;
  plan_status: PlanStatus;
  plan_rounds: number;
  /** Why planning failed, or what a stored plan still lacks. */
  plan_error: string;
  /** Unix seconds. */
  planned_at: number | null;
  created_at: string;
  updated_at: string;
}

export interface LessonSummary
  extends Pick<
    Lesson,
    'id' | 'course_id' | 'order_index' | 'title' | 'goal' | 'plan_status' | 'plan_rounds' | 'planned_at'
  > {
  segment_count: number;
  /** The documents from which it takes its texts. */
  doc_ids: number[];
  /** The learner has it behind him. */
  is_taken: boolean;
  /** It is the one with which he goes on. */
  is_next: boolean;
}

export interface LessonPlanView extends Pick<Lesson, 'title' | 'order_index' | 'plan_status'> {
  lesson_id: number;
  /** With its steps in teaching order. */
  plan: LessonPlan | null;
}

export interface ScheduleProgress {
  courseId: number | null;
  lessons: number;
  /** Documents with text that the course does not hold yet. */
  unslicedDocs: number;
  /** Segments that no lesson uses yet. */
  undividedSegments: number;
  /** The course is being divided into lessons. */
  running: boolean;
  /** Why the last division left something out; empty while one runs. */
  error: string;
}

export interface QuizQuestion {
  card_id: number;
  front: string;
  question_type: QuestionType;
  options: string[];
  node_id: number | null;
}

export interface QuizPick {
  card_id: number;
  /** Empty = not answered. */
  picked: string;
}

export interface QuizAnswer extends QuizPick {
  expected: string;
  correct: boolean;
}

export type NodeTexts = Pick<MindmapNode, 'title' | 'content' | 'description'>;

/** One change that a model has made to a map, with all that undo and the next turn's prompt need of it. */
export type NodeChange = {
  nodeId: number;
  title: string;
  teachOrder?: number;
} & (
  | {
      type: 'create';
      undo: {
        createdNode: MindmapNode;
        createdEdge: MindmapEdge | null;
        nodeInput: NodeTexts & { mindmap_id: number; parent_id: number | null };
        edgeInput: Pick<MindmapEdge, 'mindmap_id' | 'source_node_id' | 'target_node_id' | 'edge_type'> | null;
      };
    }
  | { type: 'update'; undo: { before: NodeTexts; after: Partial<NodeTexts> } }
  | {
      type: 'move';
      undo: {
        oldParentId: number | null;
        oldLevel: number;
        oldSortOrder: number;
        oldEdge: MindmapEdge | null;
        newEdge: MindmapEdge;
      };
    }
);

export const TEACHING_ACTIONS = [
  'preview_segment',
  'explain',
  'ask_reasoning',
  'give_hint',
  'show_source',
  'propose_node',
  'recap_segment',
  'complete_session',
] as const;

/** With these the tutor asks the learner something. */
export const ASKING_ACTIONS: ReadonlySet<string> = new Set(['ask_reasoning', 'give_hint', 'recap_segment']);
/** So he can ask in any turn. The question can be printed bold. In quotation marks it is only named. */
export const CLOSING_QUESTION = /[?？][\s*_]*$/;

/** The step of what was said about a lesson that the class has lost since. */
export const LOST_LESSON = -1;

/** An entry of a class, as it is stored. */
export interface SessionMessage {
  role: 'assistant' | 'user' | 'buddy';
  /** Markdown. */
  content: string;
  /** Of the tutor; models may also name others. */
  action?: string;
  /** The plan step to which it belongs, by its position in teaching order. */
  step?: number;
  /** This turn has finished its step. */
  stepDone?: boolean;
  /** Later steps that the learner knew already then. */
  stepsKnown?: number[];
  /** The map as the tutor saw it when the step began. */
  mindmapSnapshot?: string;
  /** `version` is that of the map since then. */
  nodeChanges?: { markerId: number; version?: number; changes: NodeChange[] };
  /** The cards played in this turn, in order. */
  playbill?: { nodeRef: number }[];
  playbackSource?: PlaybackSource;
  playbackText?: string;
  llmLogId?: number | null;
  /** A classmate's question: whether it was put to the tutor. */
  asked?: boolean;
  quiz?: {
    questions: QuizQuestion[];
    answers?: QuizAnswer[];
    /** How many messages the class had when the answers came: the learner may have asked about the quiz before. */
    handedInAt?: number;
  };
}

export interface LearningSession {
  id: number;
  course_id: number;
  status: 'active' | 'completed' | 'paused';
  current_lesson_id: number | null;
  current_segment_id: number | null;
  /** A position in the plan's teaching order. */
  current_step_index: number;
  mindmap_id: number | null;
  /** Who teaches; null = the program's own tutor. */
  agent_id: number | null;
  messages: SessionMessage[];
  unanswered: UnansweredTurn | null;
  /** What the learner has taken back since the class last went on, as far as it has left cards. */
  taken_back: SessionMessage[];
  created_at: string;
  completed_at: string | null;
  /** When the learner himself was there last. Null while only an AI has sat in his seat, or nobody has said a word. */
  attended_at: string | null;
}

/** What the learner has said last, until the tutor's answer stands beside it among the messages. */
export interface UnansweredTurn {
  /** Given by the page that has sent it. */
  id: string;
  answer: string;
  /** Classmates' questions that he asks with it, by their place among the messages. */
  doubts: number[];
  teachMode: TeachMode;
  /** The quiz that was handed in, by its place. */
  paper: number | null;
  /** Why there will be no answer. Null while the tutor thinks. */
  failure: string | null;
}

/** A class without its messages, for lists. */
export interface SessionHistoryEntry
  extends Pick<
    LearningSession,
    | 'id'
    | 'course_id'
    | 'status'
    | 'current_step_index'
    | 'mindmap_id'
    | 'created_at'
    | 'completed_at'
    | 'attended_at'
  > {
  course_name: string;
  lesson_id: number | null;
  lesson_title: string;
  segment_id: number | null;
  segment_title: string;
  /** All steps of the lesson's plan were taught: by now the class may also be ended. */
  is_taught: 0 | 1;
}

export type TeachMode = 'explain' | 'guide';

export interface TurnResult {
  /** As it was before the messages of this turn were stored. */
  session: LearningSession;
  reply: SessionMessage | null;
  lesson: Lesson | null;
  segment: Segment | null;
  appliedNodeChanges: NodeChange[];
  /** There when changes were applied. */
  undoMarkerId?: number;
  /** A quiz that was made after the turn. */
  quiz?: SessionMessage;
  /** Only after a quiz was handed in. */
  answers?: QuizAnswer[];
}

type PreclassState = 'running' | 'done' | 'stopped' | 'failed';

/** One step of a lesson that the AI learner attends. */
export interface PreclassBranch {
  step: number;
  name: string;
  state: PreclassState;
  turns: number;
  message: string | null;
}

/** A lesson that an AI learner attends in the learner's place. */
export interface PreclassJob {
  session_id: number;
  lesson_id: number | null;
  course_id: number;
  mindmap_id: number | null;
  title: string;
  state: 'queued' | PreclassState;
  steps_total: number;
  branches: PreclassBranch[];
  message: string | null;
}
