/** Local calendar days, written as YYYY-MM-DD. */
export function formatDayKey(date: Date): string {
  const parts = [date.getFullYear(), date.getMonth() + 1, date.getDate()];
  return parts.map((part, index) => String(part).padStart(index === 0 ? 4 : 2, '0')).join('-');
}

export function todayDayKey(): string {
  return formatDayKey(new Date());
}
