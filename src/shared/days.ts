/** Local calendar days, written as YYYY-MM-DD. */
export function formatDayKey(date: Date): string {
  const parts = [date.getFullYear(), date.getMonth() + 1, date.getDate()];
  return parts.map((part, index) => String(part).padStart(index === 0 ? 4 : 2, '0')).join('-');
}

export function todayDayKey(): string {
  return formatDayKey(new Date());
}

/** The start of a day, or of one so many days later. Made afresh for each day: not all last 24 hours or begin at 0:00. */
export function dayStart(date: Date, daysLater = 0): Date {
  return new Date(date.getFullYear(), date.getMonth(), date.getDate() + daysLater);
}
