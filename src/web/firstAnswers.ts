import { answerCall, type HandlerTable } from '../base/calls.ts';
import type { Channel, ChannelMap } from '../shared/api/desktopApi.ts';
import { callKey } from '../shared/api/messages.ts';
import type { OpenMaps } from '../shared/records/settings.ts';

/**
 * The JSON text of what every page asks for first: its settings and the open map. A phone would begin to ask when it has
 * read the page's code.
 */
export async function firstAnswers(handlers: HandlerTable): Promise<string> {
  const answers: string[] = [];
  const ask = async <C extends Channel>(channel: C, ...args: Parameters<ChannelMap[C]>) => {
    const answer = await answerCall(handlers, { id: 0, channel, args });
    answers.push(`[${JSON.stringify(callKey(channel, args))},${answer}]`);
    return answer;
  };
  for (const name of ['theme', 'firstTimeComplete', 'ai_service_mode'] as const)
    await ask('settings:getSetting', name);
  const open: OpenMaps | null = JSON.parse(await ask('settings:getSetting', 'open_workspaces')).result;
  for (const id of open?.ids ?? []) await ask('db:getMindmap', id);
  if (open?.activeId) await ask('db:openMindmap', open.activeId);
  return `[${answers.join()}]`;
}
