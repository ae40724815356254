/** Whether a message holds a tutor's reply as the model wrote it, instead of what he meant to say. */
export function looksLikeTurnJson(text: string): boolean {
  return /^\s*(?:<response_schema>|\{[\s\S]*"(?:reply|action)")/.test(text);
}
