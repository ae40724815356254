/** The half hours of a day that the learner keeps free for learning; they are the same every day. */
export const STUDY_SLOT_COUNT = 48;
export const STUDY_SLOT_MINUTES = 30;

/** In minutes since midnight; the end no longer belongs to it. */
export interface TimeRange {
  start: number;
  end: number;
}

export interface StudySlots {
  /** From 0 to 47, ascending. */
  cells: number[];
  /** Neighbouring cells are one range. */
  ranges: TimeRange[];
  /** Of all ranges together. */
  minutes: number;
}

export function describeStudySlots(cells: readonly number[]): StudySlots {
  const ranges: TimeRange[] = [];
  for (const cell of cells) {
    const start = cell * STUDY_SLOT_MINUTES;
    const last = ranges.at(-1);
    if (last?.end === start) last.end += STUDY_SLOT_MINUTES;
    else ranges.push({ start, end: start + STUDY_SLOT_MINUTES });
  }
  return { cells: [...cells], ranges, minutes: cells.length * STUDY_SLOT_MINUTES };
}

/** What is left of a day's ranges at a minute. */
export function rangesFromMinute(ranges: readonly TimeRange[], minute: number): TimeRange[] {
  return ranges
    .map(({ start, end }) => ({ start: Math.max(start, minute), end }))
    .filter(({ start, end }) => start < end);
}

/** The time of day; what runs past midnight goes on with 24:00. */
export function formatClock(minutes: number): string {
  const whole = Math.round(minutes);
  return [Math.floor(whole / 60), whole % 60].map((part) => String(part).padStart(2, '0')).join(':');
}
