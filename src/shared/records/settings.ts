import type { SegmentPosition } from '../playback/position.ts';
import type { AiServiceMode } from './builtin.ts';
import type { TtsSettings } from './speech.ts';

/** In which the learner is taught; "auto" follows the material. */
export const LEARNING_LANGUAGES = { zh: '中文', en: 'English', auto: '自动' } as const;

export type LearningLanguage = keyof typeof LEARNING_LANGUAGES;

/** In pixels; a side that was never dragged is missing. */
export interface PanelSize {
  w?: number;
  h?: number;
}

export interface OpenMaps {
  /** In the order in which they were opened. */
  ids: number[];
  activeId: number | null;
}

/** Where the lecture of a map was left. */
export interface LecturePlace extends SegmentPosition {
  /** Names the script, so that a place in an edited lecture counts only while its sentences are as many as before. */
  signature: string;
}

/** A passage on which the map that is about to be made rests. */
interface RagSource {
  doc_filepath: string;
  doc_filename: string;
  chunk_content: string;
}

/** Secrets, and where one is sent. No screen reads these here, while any device of the network could: pages can't. */
export interface ClosedSettings {
  embedding_base_url: string;
  embedding_api_key: string;
  embedding_model: string;
  tts_config: TtsSettings;
  builtin_ai_service: object;
  builtin_ai_service_old: object;
  builtin_ai_custom_snapshot: object;
}

/**
 * Every setting, with what is kept under its name; a number at the end is that of a map. Host and page take the names from
 * here. What a file holds may still come from an earlier version or another hand: whoever relies on it looks at it first.
 */
export interface Settings extends ClosedSettings {
  firstTimeComplete: boolean;
  theme: string;
  ai_service_mode: AiServiceMode;
  learning_language: LearningLanguage;
  open_workspaces: OpenMaps;
  /** By the place where he speaks, the id of the tutor; null for the program's own. */
  agent_prefs: Partial<Record<string, unknown>>;
  playback_rate: number;
  playback_auto_play: boolean;
  [panel: `panel_${string}`]: PanelSize;
  /** In pixels. */
  [talk: `font_${string}_size`]: number;
  /** The knowledge base that is taught on the map. */
  [taught: `selected_kb_${number}`]: number | null;
  /** The one on which the AI's work on it rests. */
  [source: `prompt_kb_${number}`]: number | null;
  [lecture: `playback_scene_${number}`]: LecturePlace | null;
  /** The lesson that goes along with its chats; 0 for none. */
  [lesson: `casual_lesson_${number}`]: number;
  [sources: `rag_sources_${number}`]: RagSource[];
}

export type SettingName = keyof Settings;
