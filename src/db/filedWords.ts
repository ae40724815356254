import type { FiledWords } from '../shared/records/mapChange.ts';
import { markThreadsFiled } from './cards/questions.ts';
import { markMessagesFiled } from './casualSessions.ts';

/** Words count as filed together with what has come of them on the map, and no longer than that. */
export function markFiled(words: FiledWords): void {
  if ('threads' in words) markThreadsFiled(words.threads, words.isFiled);
  else markMessagesFiled(words);
}
