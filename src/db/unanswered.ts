import { getDatabase } from './index.ts';

/** What was said in classes and chats and has no answer yet will have none: nobody thinks about it any more. */
export function failUnanswered(failure: string): void {
  for (const table of ['learning_sessions', 'casual_sessions']) {
    getDatabase()
      .prepare(
        `UPDATE ${table} SET unanswered = json_set(unanswered, '$.failure', ?)
         WHERE CASE WHEN json_valid(unanswered) THEN json_extract(unanswered, '$.failure') IS NULL END`,
      )
      .run(failure);
  }
}
