import type { ReplyOf } from '../../modelFields.ts';
import { languageTail, payloadPromptBlock } from '../../promptRegistry/blocks.ts';
import { readPromptSpec } from '../../promptRegistry/specFile.ts';
import { registerPromptSpecs } from '../../promptRegistry/specs.ts';
import type { JsonSchema } from '../../structuredReply.ts';
import { promptText } from '../promptText.ts';

/** One kind of learning call, as `askModel` takes it. */
export interface LearningSpec<Schema extends JsonSchema = JsonSchema> {
  id: string;
  schema: Schema;
}

interface LearningSpecOptions<Schema> {
  title: string;
  callSites: string[];
  schema: Schema;
  /**
   * What the JSON holds that opens the user message; whatever the prompt file has for it follows. Without either, the
   * caller builds the messages himself.
   */
  payload?: string;
  /** The answer is for the learner, in the language that he has chosen. */
  language?: boolean;
}

/** Registers the prompt that stands in `<name>.md`. */
export function learningSpec<const Schema extends JsonSchema>(
  name: string,
  file: string,
  { title, callSites, schema, payload, language = false }: LearningSpecOptions<Schema>,
): LearningSpec<Schema> {
  const id = `learning.${name}`;
  const spec = readPromptSpec(id, title, callSites, promptText(file));
  if (language) spec.blocks.push(languageTail(id));
  if (payload) {
    const [second, ...others] = spec.turn ?? [];
    spec.turn = [payloadPromptBlock(id, payload)];
    if (second) spec.turn.push({ ...second, glue: '\n\n' }, ...others);
  }
  registerPromptSpecs([{ ...spec, factoryAlias: `${name.toUpperCase()}_SYSTEM_PROMPT` }]);
  return { id, schema };
}

/** What a call gives back, as `ReplyTo<typeof stepQuiz>`. */
export type ReplyTo<Spec> = Spec extends LearningSpec<infer Schema> ? ReplyOf<Schema> : never;
