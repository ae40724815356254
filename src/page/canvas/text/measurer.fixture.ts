import { fontSizeOf } from './baseline.ts';
import { setTextMeasurer } from './width.ts';

/** For tests: characters are as wide as the font is high, Latin letters and symbols half of it. */
export function useSquareFont(): void {
  setTextMeasurer((text, font) => {
    const size = fontSizeOf(font);
    return Array.from(text).reduce((width, char) => width + (char < '\u2e80' ? size / 2 : size), 0);
  });
}
