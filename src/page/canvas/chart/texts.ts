/** Texts and numbers in charts. */
import { splitGraphemes } from '../text/graphemes.ts';

export const CHART_FONT_FAMILY = 'system-ui, -apple-system, sans-serif';

const HUNDRED_MILLION = 100_000_000;
const TEN_THOUSAND = 10_000;

export function chartFont(size: number): string {
  return `400 ${size}px ${CHART_FONT_FAMILY}`;
}

/** 350000000 reads "3.5亿", 20000 "2万", 150.7 "151". */
export function formatChartNumber(value: number): string {
  const size = Math.abs(value);
  if (size >= HUNDRED_MILLION) return `${rounded(value / HUNDRED_MILLION, 1)}亿`;
  if (size >= TEN_THOUSAND) return `${rounded(value / TEN_THOUSAND, 1)}万`;
  return String(rounded(value, size >= 100 ? 0 : 2));
}

function rounded(value: number, decimals: number): number {
  // Adding 0 makes a plain 0 of −0.
  return Number(value.toFixed(decimals)) + 0;
}

/** The longest beginning that fits with an ellipsis, or nothing when not even one character does. */
export function fitTextWithEllipsis(
  context: CanvasRenderingContext2D,
  text: string,
  maxWidth: number,
): string {
  if (context.measureText(text).width <= maxWidth) return text;
  const chars = splitGraphemes(text);
  const shortened = (length: number) => `${chars.slice(0, length).join('')}…`;
  let fits = 0;
  let tooLong = chars.length;
  while (tooLong - fits > 1) {
    const middle = (fits + tooLong) >> 1;
    if (context.measureText(shortened(middle)).width <= maxWidth) fits = middle;
    else tooLong = middle;
  }
  return fits > 0 ? shortened(fits) : '';
}
