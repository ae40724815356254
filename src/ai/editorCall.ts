/** The model call of an editor task: which prompt serves it, and which structure must come back. */
import { log } from '../shared/log.ts';
import type { ChatMessage } from '../shared/records/prompt.ts';
import type { AiProvider } from '../shared/records/provider.ts';
import type { EditorTaskType } from '../shared/records/task.ts';
import { executeRaw } from './modelCall.ts';
import {
  buildAskPrompt,
  buildCorrectPrompt,
  buildEnrichPrompt,
  buildExpandPrompt,
  buildGeneratePrompt,
  buildSourceMapPrompt,
} from './prompts/editor/messages.ts';
import {
  ASK_DECK_SCHEMA,
  CORRECT_DECK_SCHEMA,
  ENRICH_DECK_SCHEMA,
  MINDMAP_JSON_SCHEMA,
} from './prompts/editor/schemas.ts';
import type { JsonSchema } from './structuredReply.ts';

interface EditorMaterial {
  /** The node's title; for a task without a node, its topic. */
  title: string;
  content: string;
  /** The node is a question: its title asks, its content is the passage that the learner pointed at. */
  isQuestion: boolean;
  context?: string;
  ragContext?: string;
  instruction?: string;
  sourceText?: string;
}

type NodePromptBuilder = typeof buildExpandPrompt;

const fromNode =
  (build: NodePromptBuilder) =>
  ({ title, content, context, ragContext, instruction }: EditorMaterial) =>
    build(title, content, context, ragContext, instruction);

const EDITOR_TASKS: Record<
  EditorTaskType,
  { schema: JsonSchema; messages: (material: EditorMaterial) => ChatMessage[] }
> = {
  generate: {
    schema: MINDMAP_JSON_SCHEMA,
    messages: ({ title, ragContext }) => buildGeneratePrompt(title, ragContext),
  },
  expand: { schema: MINDMAP_JSON_SCHEMA, messages: fromNode(buildExpandPrompt) },
  enrich: { schema: ENRICH_DECK_SCHEMA, messages: fromNode(buildEnrichPrompt) },
  correct: { schema: CORRECT_DECK_SCHEMA, messages: fromNode(buildCorrectPrompt) },
  source_map: {
    schema: MINDMAP_JSON_SCHEMA,
    messages: ({ title, sourceText }) => buildSourceMapPrompt(title, sourceText),
  },
};

/** In place of "enrich", where the node is a question. */
const ANSWER: typeof EDITOR_TASKS.enrich = { schema: ASK_DECK_SCHEMA, messages: fromNode(buildAskPrompt) };

export function callEditorModel(
  taskType: EditorTaskType,
  material: EditorMaterial,
  provider: AiProvider,
  taskId: number,
): Promise<unknown> {
  const task = taskType === 'enrich' && material.isQuestion ? ANSWER : EDITOR_TASKS[taskType];
  if (!task) throw new Error(`Unknown task type: ${taskType}`);
  log.info(`[AIService] Executing ${taskType} with model ${provider.model_id}`);
  const { model_id: model, max_tokens, temperature } = provider;
  const options = { model, model_options: { max_tokens, temperature }, result_schema: task.schema };
  return executeRaw(provider, task.messages(material), options, taskId, taskType);
}
