/** What the fake model answers to the program's prompts, told apart by how their last user message begins. */
import { COURSE_ANSWERS } from './courseAnswers.ts';
import { EDITOR_ANSWERS } from './editorAnswers.ts';

export interface Answer {
  fits: RegExp;
  answer: (prompt: string) => unknown;
}

const ANSWERS: Answer[] = [...EDITOR_ANSWERS, ...COURSE_ANSWERS];

/** A text, or the object that the prompt asks for; null for a prompt that has no sample yet. */
export function sampleAnswer(prompt: string): unknown {
  return ANSWERS.find(({ fits }) => fits.test(prompt))?.answer(prompt) ?? null;
}
