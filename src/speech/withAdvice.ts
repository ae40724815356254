import { adviceOn } from '../ai/advice.ts';

/** Puts what the user can do before the words of a refusal, in which its status stands. */
export function withAdvice(refusal: string): string {
  const [, status] = /(?:TTS |ASR |：)([45]\d\d) /.exec(refusal) ?? [];
  const advice = adviceOn(Number(status), refusal);
  return advice ? `${advice}（${refusal}）` : refusal;
}
