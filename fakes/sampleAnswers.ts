/** What the fake model answers to the program's prompts, told apart by how their last user message begins. */
import type { ChatMessage } from '../src/shared/records/prompt.ts';
import type { Answer } from './answer.ts';
import { CARD_ANSWERS } from './cardAnswers.ts';
import { CLASS_ANSWERS } from './classAnswers.ts';
import { COURSE_ANSWERS } from './courseAnswers.ts';
import { EDITOR_ANSWERS } from './editorAnswers.ts';
import { EXAM_ANSWERS } from './examAnswers.ts';
import { REVIEW_ANSWERS } from './reviewAnswers.ts';
import { TALK_ANSWERS } from './talkAnswers.ts';

const ANSWERS: Answer[] = [
  ...EDITOR_ANSWERS,
  ...COURSE_ANSWERS,
  ...CARD_ANSWERS,
  ...EXAM_ANSWERS,
  ...CLASS_ANSWERS,
  ...REVIEW_ANSWERS,
  ...TALK_ANSWERS,
];

/** A text, or the object that the prompt asks for; null for a prompt that has no sample yet. */
export function sampleAnswer(prompt: string, messages: ChatMessage[] = []): unknown {
  return ANSWERS.find(({ fits }) => fits.test(prompt))?.answer(prompt, messages) ?? null;
}
