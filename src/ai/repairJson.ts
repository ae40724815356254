import { asText } from '../shared/looseValues.ts';
import { extractJsonObject } from './jsonSalvage.ts';
import { executeRawWithLog } from './modelCall.ts';
import { buildSystemPrompt, renderUserTurn } from './promptRegistry/render.ts';
import { jsonRepair } from './prompts/learning/jsonRepair.ts';
import { getDefaultProvider } from './providers.ts';
import type { JsonSchema } from './structuredReply.ts';

/**
 * Lets the model mend the structure of a reply, which it sees without anything else. Null when no object came back. The
 * call is logged as the repair of its kind: "learning_json_repair", "casual_json_repair".
 */
export async function repairJson(
  broken: string,
  schema: JsonSchema,
  taskId: number | null,
  route = 'learning',
) {
  const provider = getDefaultProvider();
  const { value, logId } = await executeRawWithLog(
    provider,
    [
      { role: 'system', content: buildSystemPrompt(jsonRepair.id) },
      { role: 'user', content: renderUserTurn(jsonRepair.id, { broken }) },
    ],
    { model: provider.model_id },
    taskId,
    `${route.split('_')[0]}_json_repair`,
  );
  return { value: extractJsonObject(asText(value), schema), logId };
}
