/** Small texts that several screens write the same way. */
import { shorten } from '../../shared/cutText.ts';
import { errorMessage } from '../../shared/errorMessage.ts';

/** The text on one line, cut after n characters. */
export function clipOneLine(text: string, n: number): string {
  return shorten(text.replace(/\s+/g, ' ').trim(), n);
}

/** A moment as people here write it; a text that names none stays as it is. */
export function formatDateTime(text: string): string {
  const time = new Date(text);
  return Number.isNaN(time.getTime()) ? text : time.toLocaleString('zh-CN');
}

/** The same without the year and the seconds, for lists. */
export function formatShortDateTime(text: string): string {
  const time = new Date(text);
  if (Number.isNaN(time.getTime())) return text;
  return time.toLocaleString('zh-CN', {
    month: 'numeric',
    day: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
  });
}

/** What went wrong in a call of the host, without the wrapping that a desktop shell puts around its message. */
export function cleanChannelError(error: unknown, fallback = ''): string {
  const message = errorMessage(error).replace(/^Error invoking remote method '[^']*':\s*(?:Error:\s*)?/, '');
  return message || fallback;
}

/** The time of day, of seconds since 1970. */
export function formatClockTime(seconds: number): string {
  return new Date(seconds * 1000).toLocaleTimeString('zh-CN', { hour: '2-digit', minute: '2-digit' });
}

/** By `Date.getDay`. */
export const WEEKDAY_NAMES = ['周日', '周一', '周二', '周三', '周四', '周五', '周六'];
