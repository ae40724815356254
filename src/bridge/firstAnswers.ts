/** What every page asks for first has come beside its code. The host's events since then have gone unheard. */
import { callKey, FIRST_ANSWERS_PATH, type FirstAnswer, type HostAnswer } from '../shared/api/messages.ts';

/** Later calls ask anew. */
export const FIRST_ANSWERS_LAST_MS = 3000;

let coming: Promise<Map<string, HostAnswer>> | null = null;

export function fetchFirstAnswers(): void {
  coming = fetch(FIRST_ANSWERS_PATH)
    .then(async (response) => new Map<string, HostAnswer>((await response.json()) as FirstAnswer[]))
    .catch(() => new Map());
  setTimeout(() => {
    coming = null;
  }, FIRST_ANSWERS_LAST_MS);
}

/** Each only once. Undefined when none is to come. */
export function takeFirstAnswer(
  channel: string,
  args: readonly unknown[],
): Promise<HostAnswer | undefined> | undefined {
  return coming?.then((answers) => {
    const call = callKey(channel, args);
    const answer = answers.get(call);
    answers.delete(call);
    return answer;
  });
}
