interface QuestionKind {
  name: string;
  /** The same for every question; null where each brings its own options. */
  choices: readonly string[] | null;
}

/** The kinds of questions that flashcards ask. The prompts that make cards describe them in words. */
export const QUESTION_TYPES = {
  single_choice: { name: '单选题', choices: null },
  true_false: { name: '判断题', choices: ['对', '错'] },
} satisfies Record<string, QuestionKind>;

export type QuestionType = keyof typeof QUESTION_TYPES;

export const isQuestionType = (value: unknown): value is QuestionType =>
  typeof value === 'string' && Object.hasOwn(QUESTION_TYPES, value);
