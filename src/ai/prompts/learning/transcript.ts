import type { SessionMessage } from '../../../shared/records/learning.ts';
import { MARKERS } from './markers.ts';

/** A message of a class as prompts quote it: a line that tells who speaks, then the words. */
export function quotedMessage(message: SessionMessage): string {
  const tag = speakerTag(message);
  return tag ? `${tag}\n${message.content}` : message.content;
}

function speakerTag({ role, action }: SessionMessage): string {
  if (role === 'buddy') return MARKERS.classmate;
  if (role !== 'assistant') return MARKERS.learner;
  if (action === 'quiz') return MARKERS.quiz;
  return action ? `[${action}]` : '';
}
