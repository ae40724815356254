/**
 * The form of a talk that every service takes: one system text, then the user and the assistant in turns. Some heed only the
 * last of several system messages, others refuse them, or two turns of one speaker in a row.
 */
import type { ChatMessage } from '../shared/records/prompt.ts';

/** A line keeps each text from the next, since they have empty lines and headings of their own. */
export const BETWEEN_TEXTS = '\n\n────────\n\n';

interface Conversation {
  system: string[];
  /** Begins and ends with the user. */
  turns: ChatMessage[];
}

export function toConversation(messages: readonly ChatMessage[]): Conversation {
  const texts = messages.filter(({ content }) => content.trim() !== '');
  const turns: ChatMessage[] = [];
  for (const { role, content } of texts.filter((message) => message.role !== 'system')) {
    const last = turns.at(-1);
    if (last?.role === role) last.content += BETWEEN_TEXTS + content;
    else turns.push({ role, content });
  }
  // The transcript of a lesson may begin with the teacher, and end with him.
  if (turns[0]?.role !== 'user') turns.unshift({ role: 'user', content: '请开始。' });
  if (turns.at(-1)!.role !== 'user') turns.push({ role: 'user', content: '请继续。' });
  return { system: texts.filter(({ role }) => role === 'system').map(({ content }) => content), turns };
}
