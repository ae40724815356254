import { cutText } from '../../shared/cutText.ts';

const SOURCE_MAX_CHARS = 50_000;

/** As much of a lesson's text, or of an article, as a model is given at once. */
export const sentSource = (text: string) => cutText(text, SOURCE_MAX_CHARS);
