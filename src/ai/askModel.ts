/**
 * One question of a learning service to the model: renders the prompt, tracks the call as a task, and gives the reply in
 * the structure of its schema. A reply without an object fails, so that a refusal never passes for "nothing found".
 *
 * Ask before anything is written, and read again afterwards what is to be changed: a call takes minutes.
 */
import { getAgentPersona } from '../db/agents.ts';
import { log } from '../shared/log.ts';
import { trimmedText } from '../shared/looseValues.ts';
import type { ChatMessage } from '../shared/records/prompt.ts';
import type { TaskType } from '../shared/records/task.ts';
import { buildLanguageInstruction, getLearningLanguage } from './languageInstruction.ts';
import { executeRawWithLog, UnusableAnswer } from './modelCall.ts';
import { fitToSchema, isBrokenObject, isReplyTo, type ReplyOf } from './modelFields.ts';
import type { PromptValues } from './promptRegistry/blocks.ts';
import { buildSystemPrompt, renderUserTurn } from './promptRegistry/render.ts';
import type { LearningSpec } from './prompts/learning/learningSpec.ts';
import { getDefaultProvider } from './providers.ts';
import { repairJson } from './repairJson.ts';
import type { JsonSchema } from './structuredReply.ts';
import { runTracked } from './tasks.ts';

interface Material {
  /** Sent as the JSON of the user message. */
  payload?: object;
  /** Further values that the user message of the prompt names. */
  values?: PromptValues;
  /** All messages after the rules, for a prompt without a user message of its own. */
  messages?: ChatMessage[];
  /** Speaks in the persona of this agent. */
  agentId?: number | null;
}

interface ModelQuestion<Schema extends JsonSchema> extends Material {
  /** Shown in the task center. */
  title: string;
  spec: LearningSpec<Schema>;
  /** What the caller says when the model gave no usable reply. */
  emptyMessage: string;
  /** The field that an answer in plain prose fills, where prose is as good an answer as any. */
  proseField?: string & keyof ReplyOf<Schema>;
  /** Lets the model mend a broken reply once; what the caller says when that fails too, or when prose came instead. */
  brokenMessage?: string;
  taskType?: TaskType;
  /** A task under way, of which this call is a part; null for a call without one. */
  taskId?: number | null;
  mindmapId?: number | null;
  signal?: AbortSignal;
  /** The kind of call in the log. */
  route?: string;
}

interface ModelAnswer<Schema extends JsonSchema> {
  reply: ReplyOf<Schema>;
  /** The reply as the model wrote it, with fields that the schema doesn't have. */
  fields: Record<string, unknown>;
  logId: number | null;
}

export async function askModel<Schema extends JsonSchema>({
  title,
  spec,
  emptyMessage,
  proseField,
  brokenMessage,
  taskType = 'learning',
  taskId,
  mindmapId,
  signal,
  route = taskType,
  ...material
}: ModelQuestion<Schema>): Promise<ModelAnswer<Schema>> {
  const provider = getDefaultProvider();
  const options = { model: provider.model_id, result_schema: spec.schema };
  const ask = async (task: number | null) => {
    const messages = questionMessages(spec.id, material);
    let { value, logId } = await executeRawWithLog(provider, messages, options, task, route);
    const text = trimmedText(value);
    if (brokenMessage && isBrokenObject(text)) {
      log.warn(`[AIService] 「${title}」的 JSON 结构没通过校验，另发一次只修格式的请求`);
      ({ value, logId } = await repairJson(text, spec.schema, task, route));
      if (!value) throw new UnusableAnswer(brokenMessage);
    }
    const isProse = proseField && text !== '' && !isBrokenObject(text);
    const fields = isProse ? { [proseField]: text } : value;
    // A refusal must never pass for an empty result.
    if (!isReplyTo(fields, spec.schema))
      throw new UnusableAnswer((value !== null && brokenMessage) || emptyMessage);
    return { reply: fitToSchema(fields, spec.schema), fields, logId };
  };
  return taskId === undefined ? runTracked(taskType, title, ask, { mindmapId, signal }) : ask(taskId);
}

function questionMessages(
  specId: string,
  { payload = {}, values, messages, agentId = null }: Material,
): ChatMessage[] {
  const rules = buildSystemPrompt(specId, {
    personaText: getAgentPersona(agentId),
    languageInstruction: buildLanguageInstruction(getLearningLanguage()),
  });
  if (messages) return [{ role: 'system', content: rules }, ...messages];
  const material = renderUserTurn(specId, { ...values, payload: JSON.stringify(payload) });
  return [
    { role: 'system', content: rules },
    { role: 'user', content: material },
  ];
}
