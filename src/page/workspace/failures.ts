import { cleanChannelError } from '../ui/text.ts';
import type { OpenMap } from './openMap.ts';

/** Tells the user that the map could not be changed, and shows it as the host has it. */
export function changeFailed(map: OpenMap, what: string, error: unknown): void {
  console.error(`Failed to change the map (${what}):`, error);
  map.reload();
  alert(`${what}失败: ${cleanChannelError(error)}`);
}
