import { cutText } from '../../shared/cutText.ts';
import { limits } from './limits.ts';

/** As much of a lesson's text, or of an article, as a model is given at once. */
export const sentSource = (text: string) => cutText(text, limits.SOURCE_MAX_CHARS);
