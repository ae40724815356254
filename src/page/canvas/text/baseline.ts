/** Chinese characters and Latin capitals have their middle this far above the baseline, in ems, in every common font. */
const MIDDLE = 0.37;

/** Where the baseline lies below the top of a line, so that the text stands in the middle of it. */
export function baselineIn(lineHeight: number, fontSize: number): number {
  return lineHeight / 2 + MIDDLE * fontSize;
}

export function fontSizeOf(font: string): number {
  return Number(/([\d.]+)px/.exec(font)![1]);
}
