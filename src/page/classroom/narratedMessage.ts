import { turnPlaybackScript } from '../../shared/playback/script.ts';
import type { SessionMessage } from '../../shared/records/learning.ts';
import { sceneSignature } from '../slides/playback/savedPosition.ts';
import type { WorkspaceScope } from '../workspace/scope.ts';
import { isTeacherTurn, lectureOf } from './messages.ts';

/** The place of the message that the lecture is about, or -1: a card that is played alone belongs to none. */
export function narratedMessage(
  { playback, mm }: Pick<WorkspaceScope, 'playback' | 'mm'>,
  messages: readonly SessionMessage[],
): number {
  const turn = playback.current()?.turn;
  if (turn !== undefined) {
    return messages.indexOf(messages.filter(isTeacherTurn)[turn - 1]!);
  }
  const playing = sceneSignature(playback.steps());
  const signatureOf = (message: SessionMessage) =>
    sceneSignature(turnPlaybackScript(lectureOf(message), mm.mindmapState.nodes).steps);
  return playing
    ? messages.findLastIndex((message) => isTeacherTurn(message) && signatureOf(message) === playing)
    : -1;
}
