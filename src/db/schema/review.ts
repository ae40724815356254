import { ID, type TableDefinition } from './definition.ts';

/** The state of spaced repetition, the same for a card and for the recall of a whole node. */
export const SCHEDULE_COLUMNS = {
  state: 'INTEGER NOT NULL DEFAULT 0',
  stability: 'REAL NOT NULL DEFAULT 0',
  difficulty: 'REAL NOT NULL DEFAULT 0',
  repetitions: 'INTEGER NOT NULL DEFAULT 0',
  lapses: 'INTEGER NOT NULL DEFAULT 0',
  scheduled_days: 'INTEGER NOT NULL DEFAULT 0',
  // NULL = due at once.
  next_review: 'INTEGER',
  last_review: 'INTEGER',
};

export const REVIEW_TABLES = {
  flashcards: {
    columns: {
      id: ID,
      // NULL for a card of a node that no course stands behind.
      course_id: 'INTEGER REFERENCES learning_courses(id) ON DELETE CASCADE',
      node_id: 'INTEGER REFERENCES nodes(id) ON DELETE SET NULL',
      segment_id: 'INTEGER REFERENCES learning_segments(id) ON DELETE CASCADE',
      lesson_id: 'INTEGER REFERENCES learning_lessons(id) ON DELETE SET NULL',
      front: 'TEXT NOT NULL',
      back: 'TEXT NOT NULL',
      question_type: `TEXT NOT NULL DEFAULT 'true_false'`,
      options: `TEXT NOT NULL DEFAULT '[]'`,
      correct_answer: `TEXT NOT NULL DEFAULT ''`,
      created_at: 'INTEGER NOT NULL',
      session_id: 'INTEGER REFERENCES learning_sessions(id) ON DELETE SET NULL',
      // 0 = need not be remembered: out of review.
      importance: 'INTEGER NOT NULL DEFAULT 1',
      // 1 = the learner took the card into review.
      collected: 'INTEGER NOT NULL DEFAULT 0',
      ...SCHEDULE_COLUMNS,
    },
    indexes: {
      idx_flashcards_node: 'node_id',
      idx_flashcards_segment: 'segment_id',
      idx_flashcards_created: 'created_at',
    },
    lateIndexes: {
      // Holds all that due lists and counts ask.
      idx_flashcards_due: 'next_review, collected, importance, node_id',
      idx_flashcards_session: 'session_id',
      idx_flashcards_lesson: 'lesson_id',
    },
  },
  node_coverage: {
    columns: {
      node_id: 'INTEGER PRIMARY KEY',
      score: 'INTEGER NOT NULL',
      covered: `TEXT NOT NULL DEFAULT '[]'`,
      missing: `TEXT NOT NULL DEFAULT '[]'`,
      // The node's cards at that time: another count now means that the judgement is stale.
      cards_at: 'INTEGER NOT NULL',
      computed_at: 'INTEGER NOT NULL',
    },
  },
  // Threads of review questions. Their subject is a card or a node: one of the two columns holds a value.
  review_sessions: {
    columns: {
      id: ID,
      card_id: 'INTEGER REFERENCES flashcards(id) ON DELETE CASCADE',
      node_id: 'INTEGER REFERENCES nodes(id) ON DELETE CASCADE',
      // The beginning of the day, in milliseconds; once it was the time at which the review was opened.
      round_id: 'INTEGER NOT NULL',
      course_id: 'INTEGER',
      segment_id: 'INTEGER',
      lesson_session_id: 'INTEGER',
      agent_id: 'INTEGER REFERENCES agents(id) ON DELETE SET NULL',
      started_at: 'INTEGER NOT NULL',
      synced_at: 'INTEGER',
    },
    indexes: {
      idx_review_sessions_card: 'card_id',
      idx_review_sessions_round: 'round_id',
      idx_review_sessions_card_round: 'card_id, round_id',
    },
    lateIndexes: {
      idx_review_sessions_node: 'node_id',
      idx_review_sessions_node_round: 'node_id, round_id',
    },
  },
  review_messages: {
    columns: {
      id: ID,
      card_id: 'INTEGER REFERENCES flashcards(id) ON DELETE CASCADE',
      node_id: 'INTEGER REFERENCES nodes(id) ON DELETE CASCADE',
      session_id: 'INTEGER REFERENCES review_sessions(id) ON DELETE CASCADE',
      course_id: 'INTEGER',
      segment_id: 'INTEGER',
      role: 'TEXT NOT NULL',
      content: 'TEXT NOT NULL',
      created_at: 'INTEGER NOT NULL',
    },
    indexes: {
      idx_review_messages_card: 'card_id',
      idx_review_messages_session: 'session_id',
      idx_review_messages_time: 'created_at',
    },
    lateIndexes: { idx_review_messages_node: 'node_id' },
  },
  review_materials: {
    columns: {
      id: ID,
      session_id: 'INTEGER NOT NULL REFERENCES review_sessions(id) ON DELETE CASCADE',
      card_id: 'INTEGER REFERENCES flashcards(id) ON DELETE CASCADE',
      node_id: 'INTEGER REFERENCES nodes(id) ON DELETE CASCADE',
      message_id: 'INTEGER REFERENCES review_messages(id) ON DELETE CASCADE',
      kind: 'TEXT NOT NULL',
      title: 'TEXT NOT NULL',
      content: 'TEXT NOT NULL',
      chars: 'INTEGER NOT NULL',
      created_at: 'INTEGER NOT NULL',
    },
    indexes: { idx_review_materials_session: 'session_id', idx_review_materials_message: 'message_id' },
    lateIndexes: { idx_review_materials_node: 'node_id' },
  },
} satisfies Record<string, TableDefinition>;
