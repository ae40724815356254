/** The signals that stop running tasks, by the task's id: a call that is made for a task ends with it. */
export const stopSignals = new Map<number, AbortSignal>();
