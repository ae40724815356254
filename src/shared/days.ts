/** Local calendar days, written as YYYY-MM-DD: as texts they stand in the order of the calendar. */
export function formatDayKey(date: Date): string {
  const parts = [date.getFullYear(), date.getMonth() + 1, date.getDate()];
  return parts.map((part, index) => String(part).padStart(index === 0 ? 4 : 2, '0')).join('-');
}

export function todayDayKey(): string {
  return formatDayKey(new Date());
}

export function parseDayKey(key: string): Date {
  const [year, month, day] = key.split('-').map(Number);
  return localDay(year!, month! - 1, day!);
}

/** The start of a day, or of one so many days later. Made afresh for each day: not all last 24 hours or begin at 0:00. */
export function dayStart(date: Date, daysLater = 0): Date {
  return localDay(date.getFullYear(), date.getMonth(), date.getDate() + daysLater);
}

/** The weeks, from Sunday to Saturday, that hold the days of a month (1 to 12). */
export function monthGrid(year: number, month: number): string[][] {
  const first = localDay(year, month - 1, 1);
  const weeks = Math.ceil((first.getDay() + localDay(year, month, 0).getDate()) / 7);
  return Array.from({ length: weeks }, (_, week) =>
    Array.from({ length: 7 }, (_, day) => formatDayKey(dayStart(first, week * 7 + day - first.getDay()))),
  );
}

/** `new Date(26, 0, 1)` lies in 1926. */
function localDay(year: number, month: number, day: number): Date {
  const date = new Date(2000, 0, 1);
  date.setFullYear(year, month, day);
  return date;
}
