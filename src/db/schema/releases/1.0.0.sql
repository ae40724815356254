CREATE TABLE mindmaps (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  title TEXT NOT NULL,
  description TEXT DEFAULT '',
  visibility TEXT DEFAULT 'private' CHECK (visibility IN ('public', 'private')),
  layout_mode TEXT DEFAULT 'hierarchical' CHECK (layout_mode IN ('hierarchical', 'radial', 'force')),
  view_state TEXT DEFAULT '{"zoom":1,"panX":0,"panY":0}',
  created_at INTEGER NOT NULL,
  updated_at INTEGER NOT NULL,
  version INTEGER DEFAULT 1,
  archived INTEGER NOT NULL DEFAULT 0
);
CREATE TABLE nodes (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  mindmap_id INTEGER NOT NULL REFERENCES mindmaps(id) ON DELETE CASCADE,
  parent_id INTEGER REFERENCES nodes(id) ON DELETE CASCADE,
  node_type TEXT DEFAULT 'branch' CHECK (node_type IN ('root', 'branch', 'leaf')),
  title TEXT NOT NULL DEFAULT '',
  content TEXT DEFAULT '',
  description TEXT DEFAULT '',
  source_doc TEXT DEFAULT '',
  source_chunk TEXT DEFAULT '',
  style TEXT DEFAULT '{}',
  pos_x REAL DEFAULT 0,
  pos_y REAL DEFAULT 0,
  level INTEGER DEFAULT 0,
  sort_order INTEGER DEFAULT 0,
  collapsed INTEGER DEFAULT 0,
  no_cards INTEGER NOT NULL DEFAULT 0,
  from_question INTEGER NOT NULL DEFAULT 0,
  recall_score INTEGER,
  created_at INTEGER NOT NULL,
  updated_at INTEGER NOT NULL
);
CREATE INDEX idx_nodes_mindmap ON nodes(mindmap_id);
CREATE INDEX idx_nodes_root ON nodes(id) WHERE node_type = 'root';
CREATE TABLE edges (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  mindmap_id INTEGER NOT NULL REFERENCES mindmaps(id) ON DELETE CASCADE,
  source_node_id INTEGER NOT NULL REFERENCES nodes(id) ON DELETE CASCADE,
  target_node_id INTEGER NOT NULL REFERENCES nodes(id) ON DELETE CASCADE,
  edge_type TEXT DEFAULT 'parent_child' CHECK (edge_type IN ('parent_child', 'cross_link')),
  style TEXT DEFAULT '{}',
  created_at INTEGER NOT NULL
);
CREATE INDEX idx_edges_mindmap ON edges(mindmap_id);
CREATE INDEX idx_edges_target ON edges(target_node_id);
CREATE TABLE model_steps (
  mindmap_id INTEGER NOT NULL REFERENCES mindmaps(id) ON DELETE CASCADE,
  version INTEGER NOT NULL,
  until INTEGER NOT NULL DEFAULT 0,
  change TEXT NOT NULL,
  PRIMARY KEY (mindmap_id, version)
);
CREATE TABLE slide_animations (
  node_id INTEGER NOT NULL REFERENCES nodes(id) ON DELETE CASCADE,
  slide_index INTEGER NOT NULL,
  html TEXT NOT NULL DEFAULT '',
  reason TEXT NOT NULL DEFAULT '',
  created_at INTEGER NOT NULL,
  PRIMARY KEY (node_id, slide_index)
);
CREATE TABLE tasks (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  task_type TEXT NOT NULL CHECK (task_type IN ('generate', 'expand', 'enrich', 'correct', 'course_build', 'learning', 'source_map', 'recap', 'exam', 'slide_animation')),
  status TEXT DEFAULT 'pending' CHECK (status IN ('pending', 'running', 'completed', 'failed', 'stopped', 'restarting')),
  progress INTEGER DEFAULT 0 CHECK (progress BETWEEN 0 AND 100),
  input_params TEXT DEFAULT '{}',
  result TEXT DEFAULT '{}',
  error_message TEXT DEFAULT '',
  mindmap_id INTEGER REFERENCES mindmaps(id) ON DELETE SET NULL,
  node_id INTEGER REFERENCES nodes(id) ON DELETE SET NULL,
  created_at INTEGER NOT NULL,
  updated_at INTEGER NOT NULL,
  completed_at INTEGER
);
CREATE TABLE ai_providers (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  display_name TEXT NOT NULL,
  provider_type TEXT NOT NULL CHECK (provider_type IN ('openai', 'anthropic', 'google', 'local', 'deepseek', 'qwen', 'custom')),
  api_key TEXT NOT NULL,
  base_url TEXT DEFAULT '',
  model_id TEXT NOT NULL,
  temperature REAL DEFAULT 0.7,
  max_tokens INTEGER DEFAULT 40960,
  is_default INTEGER DEFAULT 0,
  created_at INTEGER NOT NULL
);
CREATE TABLE app_settings (
  key TEXT PRIMARY KEY,
  value TEXT NOT NULL
);
CREATE TABLE agents (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  name TEXT NOT NULL,
  persona TEXT NOT NULL DEFAULT '',
  voice TEXT NOT NULL DEFAULT '',
  created_at INTEGER NOT NULL,
  updated_at INTEGER NOT NULL
);
CREATE TABLE llm_logs (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  task_id INTEGER REFERENCES tasks(id) ON DELETE CASCADE,
  task_type TEXT NOT NULL,
  provider_name TEXT NOT NULL DEFAULT '',
  model_id TEXT NOT NULL DEFAULT '',
  prompt TEXT NOT NULL DEFAULT '',
  response TEXT NOT NULL DEFAULT '',
  status TEXT NOT NULL DEFAULT 'running' CHECK (status IN ('running', 'success', 'failed')),
  error_message TEXT NOT NULL DEFAULT '',
  duration_ms INTEGER DEFAULT 0,
  input_tokens INTEGER,
  output_tokens INTEGER,
  total_tokens INTEGER,
  cached_input_tokens INTEGER,
  created_at INTEGER NOT NULL,
  completed_at INTEGER
);
CREATE INDEX idx_llm_logs_task_id ON llm_logs(task_id);
CREATE INDEX idx_llm_logs_created_at ON llm_logs(created_at);
CREATE TABLE prompt_overrides (
  block_id TEXT PRIMARY KEY,
  spec_id TEXT NOT NULL,
  text TEXT NOT NULL,
  factory_hash TEXT NOT NULL DEFAULT '',
  updated_at INTEGER NOT NULL
);
CREATE TABLE knowledge_bases (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  name TEXT NOT NULL,
  description TEXT DEFAULT '',
  doc_count INTEGER DEFAULT 0,
  chunk_count INTEGER DEFAULT 0,
  embedding_model TEXT DEFAULT '',
  created_at INTEGER NOT NULL,
  updated_at INTEGER NOT NULL
);
CREATE TABLE documents (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  kb_id INTEGER NOT NULL REFERENCES knowledge_bases(id) ON DELETE CASCADE,
  filename TEXT NOT NULL,
  filepath TEXT NOT NULL DEFAULT '',
  file_type TEXT NOT NULL,
  file_size INTEGER DEFAULT 0,
  content_hash TEXT NOT NULL,
  status TEXT DEFAULT 'indexing' CHECK (status IN ('pending', 'indexing', 'ready', 'error')),
  chunk_count INTEGER DEFAULT 0,
  error_message TEXT DEFAULT '',
  notice TEXT NOT NULL DEFAULT '',
  sort_order INTEGER NOT NULL DEFAULT 0,
  is_partly_taught INTEGER NOT NULL DEFAULT 0,
  created_at INTEGER NOT NULL
);
CREATE TABLE document_chunks (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  doc_id INTEGER NOT NULL REFERENCES documents(id) ON DELETE CASCADE,
  chunk_index INTEGER NOT NULL,
  content TEXT NOT NULL,
  token_count INTEGER DEFAULT 0,
  heading_path TEXT NOT NULL DEFAULT '',
  index_version INTEGER NOT NULL DEFAULT 0,
  created_at INTEGER NOT NULL
);
CREATE TABLE chunk_embeddings (
  chunk_id INTEGER PRIMARY KEY REFERENCES document_chunks(id) ON DELETE CASCADE,
  embedding BLOB NOT NULL,
  dim INTEGER NOT NULL,
  model TEXT NOT NULL DEFAULT '',
  created_at INTEGER NOT NULL
);
CREATE TABLE retrieval_logs (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  scene TEXT NOT NULL DEFAULT '',
  kb_id INTEGER NOT NULL,
  query TEXT NOT NULL DEFAULT '',
  hits TEXT NOT NULL DEFAULT '[]',
  stats TEXT NOT NULL DEFAULT '{}',
  duration_ms INTEGER NOT NULL DEFAULT 0,
  created_at INTEGER NOT NULL
);
CREATE INDEX idx_retrieval_logs_created_at ON retrieval_logs(created_at);
CREATE INDEX idx_retrieval_logs_kb ON retrieval_logs(kb_id, created_at);
CREATE TABLE learning_courses (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  kb_id INTEGER NOT NULL REFERENCES knowledge_bases(id) ON DELETE CASCADE,
  name TEXT NOT NULL,
  status TEXT DEFAULT 'active' CHECK (status IN ('active', 'archived')),
  created_at INTEGER NOT NULL,
  updated_at INTEGER NOT NULL
);
CREATE TABLE learning_segments (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  course_id INTEGER NOT NULL REFERENCES learning_courses(id) ON DELETE CASCADE,
  doc_id INTEGER NOT NULL REFERENCES documents(id) ON DELETE CASCADE,
  chapter_index INTEGER NOT NULL,
  order_index INTEGER NOT NULL,
  title TEXT NOT NULL DEFAULT '',
  source_text TEXT NOT NULL DEFAULT '',
  learning_objective TEXT NOT NULL DEFAULT '',
  derivation_steps TEXT NOT NULL DEFAULT '[]',
  new_concepts TEXT NOT NULL DEFAULT '[]',
  status TEXT DEFAULT 'pending' CHECK (status IN ('pending', 'ready', 'error')),
  created_at INTEGER NOT NULL,
  updated_at INTEGER NOT NULL
);
CREATE INDEX idx_learning_segments_course_order ON learning_segments(course_id, order_index);
CREATE TABLE learning_lessons (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  course_id INTEGER NOT NULL REFERENCES learning_courses(id) ON DELETE CASCADE,
  order_index INTEGER NOT NULL,
  title TEXT NOT NULL DEFAULT '',
  goal TEXT NOT NULL DEFAULT '',
  est_minutes INTEGER NOT NULL DEFAULT 0,
  segment_refs TEXT NOT NULL DEFAULT '[]',
  lesson_plan TEXT NOT NULL DEFAULT '',
  essay TEXT NOT NULL DEFAULT '',
  plan_status TEXT NOT NULL DEFAULT 'pending' CHECK (plan_status IN ('pending', 'drafting', 'reviewing', 'ready', 'failed')),
  plan_rounds INTEGER NOT NULL DEFAULT 0,
  plan_error TEXT NOT NULL DEFAULT '',
  planned_at INTEGER,
  created_at INTEGER NOT NULL,
  updated_at INTEGER NOT NULL
);
CREATE INDEX idx_learning_lessons_course_order ON learning_lessons(course_id, order_index);
CREATE TABLE learning_sessions (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  course_id INTEGER NOT NULL REFERENCES learning_courses(id) ON DELETE CASCADE,
  status TEXT DEFAULT 'active' CHECK (status IN ('active', 'completed', 'paused')),
  current_lesson_id INTEGER REFERENCES learning_lessons(id),
  current_segment_id INTEGER REFERENCES learning_segments(id),
  current_step_index INTEGER DEFAULT 0,
  intermediate_conclusions TEXT NOT NULL DEFAULT '[]',
  mindmap_id INTEGER REFERENCES mindmaps(id) ON DELETE SET NULL,
  messages TEXT NOT NULL DEFAULT '[]',
  unanswered TEXT,
  taken_back TEXT,
  carded_count INTEGER NOT NULL DEFAULT 0,
  agent_id INTEGER REFERENCES agents(id) ON DELETE SET NULL,
  created_at INTEGER NOT NULL,
  completed_at INTEGER,
  attended_at INTEGER
);
CREATE TABLE learning_message_archives (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  session_id INTEGER NOT NULL REFERENCES learning_sessions(id) ON DELETE CASCADE,
  recall_index INTEGER NOT NULL,
  messages TEXT NOT NULL DEFAULT '[]',
  created_at INTEGER NOT NULL
);
CREATE INDEX idx_learning_msg_archives_session ON learning_message_archives(session_id);
CREATE TABLE casual_sessions (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  mindmap_id INTEGER NOT NULL REFERENCES mindmaps(id) ON DELETE CASCADE,
  title TEXT NOT NULL DEFAULT '',
  status TEXT NOT NULL DEFAULT 'active' CHECK (status IN ('active', 'closed')),
  messages TEXT NOT NULL DEFAULT '[]',
  wrapup_count INTEGER NOT NULL DEFAULT 0,
  unanswered TEXT,
  filed TEXT,
  agent_id INTEGER REFERENCES agents(id) ON DELETE SET NULL,
  lesson_id INTEGER REFERENCES learning_lessons(id) ON DELETE SET NULL,
  created_at INTEGER NOT NULL,
  updated_at INTEGER NOT NULL
);
CREATE INDEX idx_casual_sessions_mindmap ON casual_sessions(mindmap_id, updated_at, id);
CREATE TABLE flashcards (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  course_id INTEGER REFERENCES learning_courses(id) ON DELETE CASCADE,
  node_id INTEGER REFERENCES nodes(id) ON DELETE SET NULL,
  segment_id INTEGER REFERENCES learning_segments(id) ON DELETE CASCADE,
  lesson_id INTEGER REFERENCES learning_lessons(id) ON DELETE SET NULL,
  front TEXT NOT NULL,
  back TEXT NOT NULL,
  question_type TEXT NOT NULL DEFAULT 'true_false',
  options TEXT NOT NULL DEFAULT '[]',
  correct_answer TEXT NOT NULL DEFAULT '',
  created_at INTEGER NOT NULL,
  session_id INTEGER REFERENCES learning_sessions(id) ON DELETE SET NULL,
  importance INTEGER NOT NULL DEFAULT 1,
  collected INTEGER NOT NULL DEFAULT 0,
  state INTEGER NOT NULL DEFAULT 0,
  stability REAL NOT NULL DEFAULT 0,
  difficulty REAL NOT NULL DEFAULT 0,
  repetitions INTEGER NOT NULL DEFAULT 0,
  lapses INTEGER NOT NULL DEFAULT 0,
  scheduled_days INTEGER NOT NULL DEFAULT 0,
  next_review INTEGER,
  last_review INTEGER
);
CREATE INDEX idx_flashcards_node ON flashcards(node_id);
CREATE INDEX idx_flashcards_segment ON flashcards(segment_id);
CREATE INDEX idx_flashcards_created ON flashcards(created_at);
CREATE TABLE node_coverage (
  node_id INTEGER PRIMARY KEY,
  score INTEGER NOT NULL,
  covered TEXT NOT NULL DEFAULT '[]',
  missing TEXT NOT NULL DEFAULT '[]',
  cards_at INTEGER NOT NULL,
  computed_at INTEGER NOT NULL
);
CREATE TABLE review_sessions (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  card_id INTEGER REFERENCES flashcards(id) ON DELETE CASCADE,
  node_id INTEGER REFERENCES nodes(id) ON DELETE CASCADE,
  round_id INTEGER NOT NULL,
  course_id INTEGER,
  segment_id INTEGER,
  lesson_session_id INTEGER,
  agent_id INTEGER REFERENCES agents(id) ON DELETE SET NULL,
  started_at INTEGER NOT NULL,
  synced_at INTEGER
);
CREATE INDEX idx_review_sessions_card ON review_sessions(card_id);
CREATE INDEX idx_review_sessions_round ON review_sessions(round_id);
CREATE INDEX idx_review_sessions_card_round ON review_sessions(card_id, round_id);
CREATE TABLE review_messages (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  card_id INTEGER REFERENCES flashcards(id) ON DELETE CASCADE,
  node_id INTEGER REFERENCES nodes(id) ON DELETE CASCADE,
  session_id INTEGER REFERENCES review_sessions(id) ON DELETE CASCADE,
  course_id INTEGER,
  segment_id INTEGER,
  role TEXT NOT NULL,
  content TEXT NOT NULL,
  created_at INTEGER NOT NULL
);
CREATE INDEX idx_review_messages_card ON review_messages(card_id);
CREATE INDEX idx_review_messages_session ON review_messages(session_id);
CREATE INDEX idx_review_messages_time ON review_messages(created_at);
CREATE TABLE review_materials (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  session_id INTEGER NOT NULL REFERENCES review_sessions(id) ON DELETE CASCADE,
  card_id INTEGER REFERENCES flashcards(id) ON DELETE CASCADE,
  node_id INTEGER REFERENCES nodes(id) ON DELETE CASCADE,
  message_id INTEGER REFERENCES review_messages(id) ON DELETE CASCADE,
  kind TEXT NOT NULL,
  title TEXT NOT NULL,
  content TEXT NOT NULL,
  chars INTEGER NOT NULL,
  created_at INTEGER NOT NULL
);
CREATE INDEX idx_review_materials_session ON review_materials(session_id);
CREATE INDEX idx_review_materials_message ON review_materials(message_id);
CREATE TABLE study_goals (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  course_id INTEGER NOT NULL UNIQUE REFERENCES learning_courses(id) ON DELETE CASCADE,
  created_at INTEGER NOT NULL,
  updated_at INTEGER NOT NULL
);
CREATE TABLE study_slots (
  slot_index INTEGER PRIMARY KEY CHECK (slot_index BETWEEN 0 AND 47),
  created_at INTEGER NOT NULL
);
CREATE TABLE study_log (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  course_id INTEGER NOT NULL,
  lesson_id INTEGER NOT NULL UNIQUE REFERENCES learning_lessons(id) ON DELETE CASCADE,
  day TEXT NOT NULL,
  created_at INTEGER NOT NULL
);
CREATE INDEX idx_study_log_day ON study_log(day);
CREATE TABLE exams (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  mindmap_id INTEGER NOT NULL REFERENCES mindmaps(id) ON DELETE CASCADE,
  status TEXT NOT NULL DEFAULT 'papered' CHECK (status IN ('papered', 'answering', 'grading', 'graded', 'failed')),
  total REAL,
  error TEXT NOT NULL DEFAULT '',
  created_at INTEGER NOT NULL,
  graded_at INTEGER
);
CREATE INDEX idx_exams_map ON exams(mindmap_id, id);
CREATE TABLE exam_answers (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  exam_id INTEGER NOT NULL REFERENCES exams(id) ON DELETE CASCADE,
  node_id INTEGER REFERENCES nodes(id) ON DELETE SET NULL,
  ordinal INTEGER NOT NULL,
  question TEXT NOT NULL,
  reference TEXT NOT NULL DEFAULT '',
  answer TEXT NOT NULL DEFAULT '',
  score INTEGER CHECK (score IS NULL OR score BETWEEN 0 AND 10),
  feedback TEXT NOT NULL DEFAULT '',
  card_id INTEGER REFERENCES flashcards(id) ON DELETE SET NULL,
  created_at INTEGER NOT NULL
);
CREATE INDEX idx_exam_answers_exam ON exam_answers(exam_id, ordinal);
CREATE TABLE node_recalls (
  node_id INTEGER PRIMARY KEY REFERENCES nodes(id) ON DELETE CASCADE,
  state INTEGER NOT NULL DEFAULT 0,
  stability REAL NOT NULL DEFAULT 0,
  difficulty REAL NOT NULL DEFAULT 0,
  repetitions INTEGER NOT NULL DEFAULT 0,
  lapses INTEGER NOT NULL DEFAULT 0,
  scheduled_days INTEGER NOT NULL DEFAULT 0,
  next_review INTEGER,
  last_review INTEGER
);
CREATE INDEX idx_node_recalls_next_review ON node_recalls(next_review);
CREATE TABLE recall_attempts (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  node_id INTEGER REFERENCES nodes(id) ON DELETE SET NULL,
  mindmap_id INTEGER NOT NULL REFERENCES mindmaps(id) ON DELETE CASCADE,
  answer TEXT NOT NULL DEFAULT '',
  rating INTEGER NOT NULL CHECK (rating BETWEEN 1 AND 4),
  content TEXT NOT NULL DEFAULT '{}',
  children TEXT NOT NULL DEFAULT '{}',
  thread TEXT NOT NULL DEFAULT '',
  created_at INTEGER NOT NULL
);
CREATE INDEX idx_recall_attempts_node ON recall_attempts(node_id, id);
CREATE INDEX idx_recall_attempts_map ON recall_attempts(mindmap_id, id);
CREATE TABLE recall_sessions (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  node_id INTEGER NOT NULL REFERENCES nodes(id) ON DELETE CASCADE,
  mindmap_id INTEGER NOT NULL REFERENCES mindmaps(id) ON DELETE CASCADE,
  points TEXT NOT NULL DEFAULT '[]',
  lit TEXT NOT NULL DEFAULT '[]',
  wrong TEXT NOT NULL DEFAULT '[]',
  turns TEXT NOT NULL DEFAULT '[]',
  status TEXT NOT NULL DEFAULT 'running' CHECK (status IN ('running', 'graded', 'abandoned')),
  attempt_id INTEGER,
  agent_id INTEGER REFERENCES agents(id) ON DELETE SET NULL,
  created_at INTEGER NOT NULL,
  ended_at INTEGER
);
CREATE INDEX idx_recall_sessions_node ON recall_sessions(node_id, status, id);
CREATE TABLE recall_scores (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  node_id INTEGER NOT NULL REFERENCES nodes(id) ON DELETE CASCADE,
  mindmap_id INTEGER NOT NULL REFERENCES mindmaps(id) ON DELETE CASCADE,
  session_id INTEGER REFERENCES recall_sessions(id) ON DELETE SET NULL,
  score INTEGER NOT NULL CHECK (score BETWEEN 0 AND 10),
  source TEXT NOT NULL CHECK (source IN ('him', 'ai')),
  ok TEXT NOT NULL DEFAULT '',
  gap TEXT NOT NULL DEFAULT '',
  before TEXT,
  created_at INTEGER NOT NULL
);
CREATE INDEX idx_recall_scores_node ON recall_scores(node_id, id);
CREATE INDEX idx_recall_scores_map ON recall_scores(mindmap_id, id);
CREATE INDEX idx_nodes_parent ON nodes(parent_id, sort_order);
CREATE INDEX idx_nodes_no_cards ON nodes(id) WHERE no_cards <> 0;
CREATE INDEX idx_nodes_closed ON nodes(mindmap_id, sort_order, id, parent_id, node_type, title, content, source_doc, source_chunk, style, pos_x, pos_y, level, collapsed, no_cards, from_question, recall_score, created_at, updated_at, description <> '');
CREATE INDEX idx_document_chunks_doc ON document_chunks(doc_id, index_version);
CREATE INDEX idx_learning_sessions_attendance ON learning_sessions(course_id, current_lesson_id, status, completed_at, attended_at, current_segment_id, current_step_index, mindmap_id, created_at);
CREATE INDEX idx_flashcards_due ON flashcards(next_review, collected, importance, node_id);
CREATE INDEX idx_flashcards_session ON flashcards(session_id);
CREATE INDEX idx_flashcards_lesson ON flashcards(lesson_id);
CREATE INDEX idx_review_sessions_node ON review_sessions(node_id);
CREATE INDEX idx_review_sessions_node_round ON review_sessions(node_id, round_id);
CREATE INDEX idx_review_messages_node ON review_messages(node_id);
CREATE INDEX idx_review_materials_node ON review_materials(node_id);
CREATE VIRTUAL TABLE chunk_fts
       USING fts5(chunk_id UNINDEXED, body, heading_path, tokenize = 'trigram');
