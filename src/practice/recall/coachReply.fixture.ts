/** For tests: what the coach's model answers to a turn in which nothing was recalled. */
export const coachReply = (more = {}) => ({
  feedback: '对。',
  lit: [],
  mastered: [],
  given_up: [],
  wrong: [],
  question: '还有呢？',
  ...more,
});
