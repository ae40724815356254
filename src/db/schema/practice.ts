import { ID, oneOf, type TableDefinition } from './definition.ts';
import { SCHEDULE_COLUMNS } from './review.ts';

export const PRACTICE_TABLES = {
  study_goals: {
    columns: {
      id: ID,
      course_id: 'INTEGER NOT NULL UNIQUE REFERENCES learning_courses(id) ON DELETE CASCADE',
      created_at: 'INTEGER NOT NULL',
      updated_at: 'INTEGER NOT NULL',
    },
  },
  // The half hours of any day that the learner gives to learning.
  study_slots: {
    columns: {
      slot_index: 'INTEGER PRIMARY KEY CHECK (slot_index BETWEEN 0 AND 47)',
      created_at: 'INTEGER NOT NULL',
    },
  },
  study_log: {
    columns: {
      id: ID,
      course_id: 'INTEGER NOT NULL',
      lesson_id: 'INTEGER NOT NULL UNIQUE REFERENCES learning_lessons(id) ON DELETE CASCADE',
      // Local calendar day, YYYY-MM-DD. Empty while a lesson that was broken off is being taken to its end.
      day: 'TEXT NOT NULL',
      created_at: 'INTEGER NOT NULL',
    },
    indexes: { idx_study_log_day: 'day' },
  },
  exams: {
    columns: {
      id: ID,
      mindmap_id: 'INTEGER NOT NULL REFERENCES mindmaps(id) ON DELETE CASCADE',
      status: `TEXT NOT NULL DEFAULT 'papered' ${oneOf('status', ['papered', 'answering', 'grading', 'graded', 'failed'])}`,
      total: 'REAL',
      error: `TEXT NOT NULL DEFAULT ''`,
      created_at: 'INTEGER NOT NULL',
      graded_at: 'INTEGER',
    },
    indexes: { idx_exams_map: 'mindmap_id, id' },
  },
  exam_answers: {
    columns: {
      id: ID,
      exam_id: 'INTEGER NOT NULL REFERENCES exams(id) ON DELETE CASCADE',
      node_id: 'INTEGER REFERENCES nodes(id) ON DELETE SET NULL',
      ordinal: 'INTEGER NOT NULL',
      question: 'TEXT NOT NULL',
      reference: `TEXT NOT NULL DEFAULT ''`,
      answer: `TEXT NOT NULL DEFAULT ''`,
      score: 'INTEGER CHECK (score IS NULL OR score BETWEEN 0 AND 10)',
      feedback: `TEXT NOT NULL DEFAULT ''`,
      // The card made for a failed knowledge point.
      card_id: 'INTEGER REFERENCES flashcards(id) ON DELETE SET NULL',
      created_at: 'INTEGER NOT NULL',
    },
    indexes: { idx_exam_answers_exam: 'exam_id, ordinal' },
  },
  node_recalls: {
    columns: {
      node_id: 'INTEGER PRIMARY KEY REFERENCES nodes(id) ON DELETE CASCADE',
      ...SCHEDULE_COLUMNS,
    },
    indexes: { idx_node_recalls_next_review: 'next_review' },
  },
  recall_attempts: {
    columns: {
      id: ID,
      node_id: 'INTEGER REFERENCES nodes(id) ON DELETE SET NULL',
      mindmap_id: 'INTEGER NOT NULL REFERENCES mindmaps(id) ON DELETE CASCADE',
      answer: `TEXT NOT NULL DEFAULT ''`,
      rating: 'INTEGER NOT NULL CHECK (rating BETWEEN 1 AND 4)',
      content: `TEXT NOT NULL DEFAULT '{}'`,
      children: `TEXT NOT NULL DEFAULT '{}'`,
      thread: `TEXT NOT NULL DEFAULT ''`,
      created_at: 'INTEGER NOT NULL',
    },
    indexes: { idx_recall_attempts_node: 'node_id, id', idx_recall_attempts_map: 'mindmap_id, id' },
  },
  recall_sessions: {
    columns: {
      id: ID,
      node_id: 'INTEGER NOT NULL REFERENCES nodes(id) ON DELETE CASCADE',
      mindmap_id: 'INTEGER NOT NULL REFERENCES mindmaps(id) ON DELETE CASCADE',
      points: `TEXT NOT NULL DEFAULT '[]'`,
      lit: `TEXT NOT NULL DEFAULT '[]'`,
      wrong: `TEXT NOT NULL DEFAULT '[]'`,
      turns: `TEXT NOT NULL DEFAULT '[]'`,
      status: `TEXT NOT NULL DEFAULT 'running' ${oneOf('status', ['running', 'graded', 'abandoned'])}`,
      attempt_id: 'INTEGER',
      agent_id: 'INTEGER REFERENCES agents(id) ON DELETE SET NULL',
      created_at: 'INTEGER NOT NULL',
      ended_at: 'INTEGER',
    },
    indexes: { idx_recall_sessions_node: 'node_id, status, id' },
  },
  recall_scores: {
    columns: {
      id: ID,
      node_id: 'INTEGER NOT NULL REFERENCES nodes(id) ON DELETE CASCADE',
      mindmap_id: 'INTEGER NOT NULL REFERENCES mindmaps(id) ON DELETE CASCADE',
      session_id: 'INTEGER REFERENCES recall_sessions(id) ON DELETE SET NULL',
      score: 'INTEGER NOT NULL CHECK (score BETWEEN 0 AND 10)',
      // him = the learner explained it, ai = it was revealed.
      source: `TEXT NOT NULL ${oneOf('source', ['him', 'ai'])}`,
      ok: `TEXT NOT NULL DEFAULT ''`,
      gap: `TEXT NOT NULL DEFAULT ''`,
      // The node's score and schedule as they were, for a recall that is dropped.
      before: 'TEXT',
      created_at: 'INTEGER NOT NULL',
    },
    indexes: { idx_recall_scores_node: 'node_id, id', idx_recall_scores_map: 'mindmap_id, id' },
  },
} satisfies Record<string, TableDefinition>;
