import { ID, oneOf, type TableDefinition } from './definition.ts';

export const LEARNING_TABLES = {
  learning_courses: {
    columns: {
      id: ID,
      kb_id: 'INTEGER NOT NULL REFERENCES knowledge_bases(id) ON DELETE CASCADE',
      name: 'TEXT NOT NULL',
      status: `TEXT DEFAULT 'active' ${oneOf('status', ['active', 'archived'])}`,
      created_at: 'INTEGER NOT NULL',
      updated_at: 'INTEGER NOT NULL',
    },
  },
  // The authors' own chapters and sections. Lessons only refer to them.
  learning_segments: {
    columns: {
      id: ID,
      course_id: 'INTEGER NOT NULL REFERENCES learning_courses(id) ON DELETE CASCADE',
      doc_id: 'INTEGER NOT NULL REFERENCES documents(id) ON DELETE CASCADE',
      chapter_index: 'INTEGER NOT NULL',
      order_index: 'INTEGER NOT NULL',
      title: `TEXT NOT NULL DEFAULT ''`,
      source_text: `TEXT NOT NULL DEFAULT ''`,
      learning_objective: `TEXT NOT NULL DEFAULT ''`,
      derivation_steps: `TEXT NOT NULL DEFAULT '[]'`,
      new_concepts: `TEXT NOT NULL DEFAULT '[]'`,
      status: `TEXT DEFAULT 'pending' ${oneOf('status', ['pending', 'ready', 'error'])}`,
      created_at: 'INTEGER NOT NULL',
      updated_at: 'INTEGER NOT NULL',
    },
    indexes: { idx_learning_segments_course_order: 'course_id, order_index' },
  },
  learning_lessons: {
    columns: {
      id: ID,
      course_id: 'INTEGER NOT NULL REFERENCES learning_courses(id) ON DELETE CASCADE',
      order_index: 'INTEGER NOT NULL',
      title: `TEXT NOT NULL DEFAULT ''`,
      goal: `TEXT NOT NULL DEFAULT ''`,
      est_minutes: 'INTEGER NOT NULL DEFAULT 0',
      segment_refs: `TEXT NOT NULL DEFAULT '[]'`,
      lesson_plan: `TEXT NOT NULL DEFAULT ''`,
      // Neither written nor read; kept so that older files need no rebuild.
      essay: `TEXT NOT NULL DEFAULT ''`,
      plan_status: `TEXT NOT NULL DEFAULT 'pending' ${oneOf('plan_status', ['pending', 'drafting', 'reviewing', 'ready', 'failed'])}`,
      plan_rounds: 'INTEGER NOT NULL DEFAULT 0',
      plan_error: `TEXT NOT NULL DEFAULT ''`,
      planned_at: 'INTEGER',
      created_at: 'INTEGER NOT NULL',
      updated_at: 'INTEGER NOT NULL',
    },
    indexes: { idx_learning_lessons_course_order: 'course_id, order_index' },
  },
  learning_sessions: {
    columns: {
      id: ID,
      course_id: 'INTEGER NOT NULL REFERENCES learning_courses(id) ON DELETE CASCADE',
      status: `TEXT DEFAULT 'active' ${oneOf('status', ['active', 'completed', 'paused'])}`,
      current_lesson_id: 'INTEGER REFERENCES learning_lessons(id)',
      current_segment_id: 'INTEGER REFERENCES learning_segments(id)',
      current_step_index: 'INTEGER DEFAULT 0',
      intermediate_conclusions: `TEXT NOT NULL DEFAULT '[]'`,
      mindmap_id: 'INTEGER REFERENCES mindmaps(id) ON DELETE SET NULL',
      messages: `TEXT NOT NULL DEFAULT '[]'`,
      // What the learner has said last, until it is answered.
      unanswered: 'TEXT',
      // The turns that the learner has taken back, until the class goes on.
      taken_back: 'TEXT',
      // How many of its messages have gone into closing cards.
      carded_count: 'INTEGER NOT NULL DEFAULT 0',
      agent_id: 'INTEGER REFERENCES agents(id) ON DELETE SET NULL',
      created_at: 'INTEGER NOT NULL',
      completed_at: 'INTEGER',
      // When the learner himself was there last: spoke, or ended it. None while only an AI has sat in his seat.
      attended_at: 'INTEGER',
    },
    // Who has attended what, and the list of all classes, without reading through the conversations.
    lateIndexes: {
      idx_learning_sessions_attendance: [
        'course_id, current_lesson_id, status, completed_at, attended_at',
        'current_segment_id, current_step_index, mindmap_id, created_at',
      ].join(', '),
    },
  },
  // The whole chat as it was before the learner took messages back.
  learning_message_archives: {
    columns: {
      id: ID,
      session_id: 'INTEGER NOT NULL REFERENCES learning_sessions(id) ON DELETE CASCADE',
      recall_index: 'INTEGER NOT NULL',
      messages: `TEXT NOT NULL DEFAULT '[]'`,
      created_at: 'INTEGER NOT NULL',
    },
    indexes: { idx_learning_msg_archives_session: 'session_id' },
  },
  casual_sessions: {
    columns: {
      id: ID,
      mindmap_id: 'INTEGER NOT NULL REFERENCES mindmaps(id) ON DELETE CASCADE',
      title: `TEXT NOT NULL DEFAULT ''`,
      status: `TEXT NOT NULL DEFAULT 'active' ${oneOf('status', ['active', 'closed'])}`,
      messages: `TEXT NOT NULL DEFAULT '[]'`,
      // How many messages are filed into the map already.
      wrapup_count: 'INTEGER NOT NULL DEFAULT 0',
      // What was said last, until its answer stands beside it.
      unanswered: 'TEXT',
      // What has come of the last filing, until the talk goes on.
      filed: 'TEXT',
      agent_id: 'INTEGER REFERENCES agents(id) ON DELETE SET NULL',
      lesson_id: 'INTEGER REFERENCES learning_lessons(id) ON DELETE SET NULL',
      created_at: 'INTEGER NOT NULL',
      updated_at: 'INTEGER NOT NULL',
    },
    indexes: { idx_casual_sessions_mindmap: 'mindmap_id, updated_at, id' },
  },
} satisfies Record<string, TableDefinition>;
