/** Tells a reader which pages gave no text. Books leave single ones blank. */
export function describeEmptyPages(numbers: readonly number[]): string {
  const rows: { first: number; last: number }[] = [];
  for (const number of numbers) {
    const row = rows.at(-1);
    if (row?.last === number - 1) row.last = number;
    else rows.push({ first: number, last: number });
  }
  const places = rows.flatMap(({ first, last }) => (first < last ? `${first}–${last}` : []));
  return places.length > 0 ? `第 ${places.join('、')} 页没有文字，可能是扫描的图片` : '';
}
